/**
 * Updates the app on a tablet of the sandbox: there is nothing to install but the version that the package's name
 * tells.
 */
export class Installer {
  private version = 0.89

  getVersion(): number {
    return this.version
  }

  updateApp(url: string): void {
    const [, version] = /(\d+(?:\.\d+)?)\.apk$/.exec(url) ?? []
    if (version) this.version = Number(version)
  }
}
