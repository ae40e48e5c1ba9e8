/*
 * Holds the state behind the ways to add packages and renders their dialogs. A page calls choose,
 * which either opens the dialog of that origin or, where nothing is left to ask, adds from a
 * folder at once. Both ways end in tellOfAddition, so the page hears of each success in the same
 * manner. The page has to render the returned dialogs, or choose opens nothing visible.
 */
import { type ReactNode, useState } from 'react'
import { PackageId } from '#core/values/names/identifiers.ts'
import { showLastingError } from '#ui/kit/notices/toasts.tsx'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { addFeature } from './add-feature.ts'
import { addFromFolder } from './add-from-folder.ts'
import type { PackageOrigin } from './add-package-menu.tsx'
import { addRemotePackage } from './add-remote-package.ts'
import { FeaturesDialog } from './features-dialog.tsx'
import { FolderDialog } from './folder-dialog.tsx'
import { GitHubDialog } from './github-dialog.tsx'
import { RegistryDialog } from './registry-dialog.tsx'
import type { Addition } from './run-addition.ts'
import { showAdditionWarnings } from './show-warnings.tsx'
import type { OwnPackage, TargetPackage } from './target-package.ts'
import { offersFeatures, useFeatureList } from './use-feature-list.ts'

/** Where packages come from that others have made. */
export type AddedOrigin = Exclude<PackageOrigin, 'create'>

type Additions = {
  /** Asks what is wanted from there, for one of these packages; the first one is offered first. */
  readonly choose: (origin: AddedOrigin, ownPackages: readonly OwnPackage[]) => void
  readonly offersFeatures: boolean
  /** A package is on its way that no dialog tells of. */
  readonly isAdding: boolean
  readonly dialogs: ReactNode
}

/** The ways to add packages to the open project, for every page that offers them. */
export function useAdditions(onAdded: (addition: Addition, target: TargetPackage) => void = () => {}): Additions {
  const { project } = useProjectPage()
  const [features, readFeatures] = useFeatureList()
  // Kept apart from isOpen: closing a dialog leaves the origin and the packages in place, so its
  // content does not change while it goes away.
  const [asked, setAsked] = useState<{ readonly origin: AddedOrigin; readonly ownPackages: readonly OwnPackage[] }>()
  const [isOpen, setIsOpen] = useState(false)
  const [isAdding, setIsAdding] = useState(false)

  function tellOfAddition(addition: Addition, target: TargetPackage) {
    // The page is told first, then the warnings are shown.
    onAdded(addition, target)
    showAdditionWarnings(addition)
  }

  // Adds without a dialog, so progress and errors have to be shown here. A cancelled choice gives
  // null and passes both checks below without a message.
  async function addFromChosenFolder(packageId: PackageId) {
    setIsAdding(true)
    const target = { kind: 'present', packageId } as const
    const outcome = await addFromFolder(target)
    setIsAdding(false)
    if (outcome?.kind === 'failure') showLastingError('add-from-folder', outcome.error)
    if (outcome?.kind === 'success') tellOfAddition(outcome.value, target)
  }

  // All dialogs are rendered at the same time and share one open state; only the one whose origin
  // was asked for last can be open.
  const additionProps = (origin: AddedOrigin) => ({
    open: isOpen && asked?.origin === origin,
    onOpenChange: setIsOpen,
    ownPackages: asked?.ownPackages ?? [],
    onAdded: tellOfAddition,
  })
  return {
    choose(origin, ownPackages) {
      // Exactly one own package is needed for the short way. With none, the dialog must ask for
      // the name of a new package; with two or more, it must ask which one is meant.
      const [only, ...others] = ownPackages
      // There is nothing to ask.
      if (origin === 'folder' && only !== undefined && others.length === 0) {
        void addFromChosenFolder(PackageId.trusted(only.id))
        return
      }
      setAsked({ origin, ownPackages })
      setIsOpen(true)
    },
    offersFeatures: offersFeatures(features),
    isAdding,
    dialogs: (
      <>
        <RegistryDialog {...additionProps('registry')} add={addRemotePackage} />
        <GitHubDialog {...additionProps('github')} add={addRemotePackage} />
        <FolderDialog {...additionProps('folder')} add={addFromFolder} />
        <FeaturesDialog
          {...additionProps('feature')}
          features={features}
          onRetry={readFeatures}
          isAdded={(id, userId) => project.getPackage(PackageId.trusted(userId))?.dependencies.has(id) ?? false}
          add={async (wanted, options) =>
            features?.kind === 'success' ? addFeature({ ...wanted, features: features.value }, options) : null
          }
        />
      </>
    ),
  }
}
