import { pause } from '../../../app/common/util/calls/pause'
import { get } from './bare'

interface Shell {
  initSchema(name: string): string
  init(key: string): unknown
  createPatient(requestJson: string): unknown
  getPatientByUuid(uuid: string, key: null): string | null
}
const shell = () => (window as unknown as { readonly AndroidOfflineService: Shell }).AndroidOfflineService

/** After the first patient of a file, and every tenth from there. */
const REST = 100
const UNTIL_REST = 10

/** The sandbox gives its shell's objects in a script. */
export const bringShell = () =>
  new Promise<unknown>((onload, onerror) => {
    const src = '/android_asset/www/shell/nativeObjects.js'
    document.head.append(Object.assign(document.createElement('script'), { src, onload, onerror }))
  })

/** The patients whom the tablet has stored, by the filters and files in which they came. */
export async function readStored(v1: string, filters: readonly string[]): Promise<string[][][]> {
  const patientsOf = async (file: string) => {
    const { patients } = await get<{ patients: { uuid: string }[] }>(
      `${v1}/vellico/patient?filename=${encodeURIComponent(file)}`,
    )
    return patients.map(({ uuid }) => String(shell().getPatientByUuid(uuid, null)))
  }
  const filesOf = async (filter: string) =>
    get<string[]>(`${v1}/vellico/patientfiles?filter=${encodeURIComponent(filter)}`)
  return Promise.all(filters.map(async filter => Promise.all((await filesOf(filter)).map(patientsOf))))
}

/** Stores them in another database with the rests that leave time to draw, and does nothing else. */
export async function storeBare(filters: readonly string[][][]): Promise<void> {
  shell().init(shell().initSchema('bare'))
  const storeFiles = async (files: readonly string[][]) => {
    for (const file of files) {
      for (const [place, patient] of file.entries()) {
        shell().createPatient(patient)
        if (place % UNTIL_REST === 0) await pause(REST)
      }
    }
  }
  await Promise.all(filters.map(storeFiles))
}
