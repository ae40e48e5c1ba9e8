import {
  type CapabilityOwner,
  type DirectoryReservation,
  filesystemCapabilities,
} from '#host/files/directory-capabilities.ts'

type ExportRequest = {
  readonly window: CapabilityOwner
  assertCurrent(): void
}

/**
 * Runs an export into a folder that the user has just picked. Its check throws once the page is gone, or another folder
 * or a link has taken the place of that one.
 */
export async function withExportCapability<Outcome>(
  { window, assertCurrent }: ExportRequest,
  pickedPath: string,
  run: (folder: Pick<DirectoryReservation, 'path'>, assertAuthorized: () => void) => Promise<Outcome>,
): Promise<Outcome> {
  const { capabilityId } = filesystemCapabilities.issueDirectory(window, 'export', pickedPath)
  try {
    const folder = filesystemCapabilities.reserveDirectory({ owner: window, capabilityId, kind: 'export' })
    const assertAuthorized = (): void => {
      assertCurrent()
      folder.revalidate()
    }
    assertAuthorized()
    const outcome = await run(folder, assertAuthorized)
    assertAuthorized()
    folder.commit()
    return outcome
  } catch (error) {
    filesystemCapabilities.revoke(capabilityId)
    throw error
  }
}
