/*
 * Lets a window choose a package folder, confirm that it may be read, and load the package from
 * it. Choosing and loading are separate requests: the first issues a capability for the folder,
 * the page hands it back, and the second reserves it, loads and uses it up. Bundled features skip
 * the dialogs and the capability, since their location comes from the application's own folder.
 * Every handler that waits checks afterwards that its request is still current.
 */
import { basename, dirname } from 'node:path'
import type { SelectedPackageDirectory } from '#core/contract/package-channels.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { ChannelHandler, ChannelRegistry } from '#host/channels/channel-registry.ts'
import type { HandlerContext } from '#host/channels/handler-context.ts'
import { filesystemCapabilities } from '#host/files/directory-capabilities.ts'
import { findBundledFeature, readFeatureCatalog } from '#host/packages/feature-catalog-file.ts'
import type { LocalDependencyGrants } from '#host/packages/local-dependency-grants.ts'
import type { PackageDirectoryImporter } from '#host/packages/package-directory-import.ts'
import type { NativeDialogs, ShellWindow } from '#host/shell/desktop-shell.ts'

type PackageFolderServices = {
  readonly dialogs: NativeDialogs
  readonly localDependencies: Pick<LocalDependencyGrants, 'rememberPending'>
  readonly importer: PackageDirectoryImporter
  /** The features that ship with the application. */
  readonly featuresDir: string
  textFor(window: ShellWindow): Translate
}

/** The channels that bring packages from folders, those of the application among them, into a project. */
export function registerPackageFolderChannels(channels: ChannelRegistry, services: PackageFolderServices): void {
  const { featuresDir } = services
  // Holds the running selection of each window, so the cancel channel can reach it from another
  // request. Weak keys keep no closed window alive.
  const selections = new WeakMap<ShellWindow, AbortController>()
  channels.register('selectPackageDirectory', async (_, context) => {
    const selection = new AbortController()
    selections.set(context.window, selection)
    try {
      // The await is needed: returning the bare promise would run the finally block at once, and
      // the selection could no longer be cancelled while its dialogs are open.
      return await selectPackageDirectory(services, context, selection.signal)
    } finally {
      selections.delete(context.window)
    }
  })
  channels.register('cancelPackageSelection', (_, { window }) => {
    // Aborting is all that happens here. The entry is removed by the selection itself when it
    // ends, and the reply only tells whether one was running.
    const selection = selections.get(window)
    selection?.abort()
    return selection !== undefined
  })
  channels.register('loadPackageFromDirectory', loadPackageFromDirectory(services))
  channels.register('selectLocalDependencyProject', selectLocalDependencyProject(services))
  channels.register('loadBundledFeaturePackage', loadBundledFeaturePackage(services))
  channels.register('fetchFeatureCatalog', () => readFeatureCatalog(featuresDir))
}

/** The dialogs close when the signal aborts. */
async function selectPackageDirectory(
  { dialogs, textFor }: PackageFolderServices,
  { window, assertCurrent }: HandlerContext,
  signal: AbortSignal,
): Promise<SelectedPackageDirectory | null> {
  const t = textFor(window)
  const title = t('dialogs:localPackage.selectDirectoryTitle')
  const message = t('dialogs:localPackage.selectDirectoryMessage')
  const path = await dialogs.pickFolder({ window, title, message, canCreate: false, signal })
  assertCurrent()
  if (path === null) return null

  // Permission is asked for the parent, not just the chosen folder. Choosing /work/packages/items
  // gives /work/packages as the folder to read and items as the name.
  const [packagesDir, selectedPackageDirectoryName] = [dirname(path), basename(path)]
  const folder = t('dialogs:localPackage.readGrant.folder', { path: packagesDir })
  const button = await dialogs.messageBox({
    window,
    signal,
    type: 'warning',
    title: t('dialogs:localPackage.readGrant.title'),
    message: t('dialogs:localPackage.readGrant.message', { directoryName: selectedPackageDirectoryName }),
    detail: `${folder}\n\n${t('dialogs:localPackage.readGrant.declineEffect')}`,
    buttons: [t('dialogs:localPackage.readGrant.allow'), t('dialogs:native.cancel')],
    defaultButton: 0,
    cancelButton: 1,
  })
  assertCurrent()
  // Anything but the allow button counts as declining, and no capability is issued.
  if (button !== 0) return null
  // The page gets a capability for the parent folder, tied to this window and this kind, with the
  // chosen name beside it. Loading must ask for the same owner and kind.
  const capability = filesystemCapabilities.issueDirectory(window, 'localPackage', packagesDir)
  return { ...capability, selectedPackageDirectoryName }
}

const loadPackageFromDirectory =
  ({ importer, localDependencies }: PackageFolderServices): ChannelHandler<'loadPackageFromDirectory'> =>
  async ({ packageCapabilityId, selectedPackageDirectoryName }, { window, assertCurrent }) => {
    // Reserved outside the try block, because there is nothing to release when the reservation
    // itself fails.
    const folder = filesystemCapabilities.reserveDirectory({
      owner: window,
      capabilityId: packageCapabilityId,
      kind: 'localPackage',
    })
    try {
      assertCurrent()
      const loaded = await importer.loadFromDirectory({
        authorizedPackagesRoot: folder.path,
        selectedPackageDirectoryName,
      })
      // Loading took time, so both the request and the folder are checked again before the result
      // has any effect.
      assertCurrent()
      folder.revalidate()
      // Only a loaded package leaves source paths behind. They stay pending for the window until a
      // project takes them over, so the user is not asked about the same folder twice.
      if (loaded.kind === 'loaded') {
        localDependencies.rememberPending({ owner: window, sourcePaths: loaded.sourcePaths, assertCurrent })
      }
      // Reached for a failed result as well, so that attempt uses up the capability too. Only a
      // thrown error skips this line.
      folder.commit()
      return loaded
    } finally {
      // Runs after success and failure alike, so a reservation never outlives its request.
      folder.release()
    }
  }

const selectLocalDependencyProject =
  ({ dialogs, textFor }: PackageFolderServices): ChannelHandler<'selectLocalDependencyProject'> =>
  async (_, { window, assertCurrent }) => {
    const t = textFor(window)
    const title = t('dialogs:localPackage.selectSourceProjectTitle')
    const message = t('dialogs:localPackage.selectSourceProjectMessage')
    const path = await dialogs.pickFolder({ window, title, message, canCreate: false })
    assertCurrent()
    // The kind differs from that of a package folder, so this capability does not fit the request
    // that loads packages.
    return path === null ? null : filesystemCapabilities.issueDirectory(window, 'project', path)
  }

const loadBundledFeaturePackage =
  ({ importer, featuresDir }: PackageFolderServices): ChannelHandler<'loadBundledFeaturePackage'> =>
  async ({ featureId }, { assertCurrent }) => {
    assertCurrent()
    // The id comes from the page, so it is looked up first; the importer then gets the folder and
    // name from the lookup, not the id.
    const feature = findBundledFeature(featuresDir, featureId)
    // An unusable id is reported as a failed load, in the same shape as an importer failure, so
    // the page needs no separate path for it.
    if (feature === undefined) {
      return { kind: 'failed', errors: [{ kind: 'validation', message: 'Invalid bundled feature id' }], warnings: [] }
    }
    const loaded = await importer.loadFromDirectory({
      authorizedPackagesRoot: feature.packagesDir,
      selectedPackageDirectoryName: feature.directoryName,
      authorizedReadRoot: featuresDir,
    })
    assertCurrent()
    return loaded
  }
