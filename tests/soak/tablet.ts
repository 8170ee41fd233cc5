import { handleNativeCall } from '../../sandbox/tablet/calls'

type NativeCall = Parameters<typeof handleNativeCall>

/** Below it stand the tablet's own pages. */
export const PACKAGED = '/android_asset/www'

/** The databases of a tablet's shell outlast its browser, which may die at any call. */
export class TabletShell {
  /** Hears of each call before it is carried out, and can hold it up. */
  onCall: (() => unknown) | undefined

  constructor(private readonly tablet: string) {}

  async answer(request: Request): Promise<Response> {
    const [, ...call]: NativeCall = await request.json()
    await this.onCall?.()
    return Response.json(await handleNativeCall(this.tablet, ...call))
  }
}
