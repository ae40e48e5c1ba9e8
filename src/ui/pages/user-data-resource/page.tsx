/*
 * Shows the editor for one user data resource. The route is told how to read the id and how to
 * tell whether the package has it; the editor then works on a single draft. `usePlayerEditing`
 * derives from that draft what the three sections are given, while the frame gets the draft, its
 * findings and the deletion. `useRepair` turns a finding into a labelled action that either
 * changes the draft or asks for the deletion.
 */
import { useCallback, useMemo } from 'react'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { UserDataFault } from '#core/transforms/saving/user-data/user-data-fault.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { userDataResourceFaults } from '#core/validation/resources/user-data-checks.ts'
import { UserDataResourceId } from '#core/values/names/identifiers.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useAskFor } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { ResourceFrame } from '#ui/pages/resource/resource-frame.tsx'
import { ResourceRoute } from '#ui/pages/resource/resource-route.tsx'
import type { ResourceDraft } from '#ui/pages/resource/use-resource-draft.ts'
import { type FindingRules, useResourceFindings } from '#ui/pages/resource/use-resource-findings.ts'
import { useUserDataDraft } from '#ui/pages/resource/use-user-data-draft.ts'
import { useCatalogDisplayLabel } from '#ui/shell/hooks/use-catalog-display-label.ts'
import { playerRepairOf } from './finding-repair.ts'
import { type PlayerEditing, usePlayerEditing } from './player-editing.ts'
import { FieldsSection } from './sections/fields-section.tsx'
import { KeysSection } from './sections/keys-section.tsx'
import { RowsSection } from './sections/rows-section.tsx'

/** The page of one resource for the data of players. */
export const UserDataResourceEditorPage = () => (
  <ResourceRoute
    readId={UserDataResourceId.create}
    has={({ userDataResources }, id) => userDataResources.has(id)}
    Editor={UserDataResourceEditor}
  />
)

function UserDataResourceEditor({ resourceId }: { resourceId: UserDataResourceId }) {
  const draft = useUserDataDraft(resourceId)
  const { pkg } = usePackagePage()
  // `findingRules` builds a new object with a new closure at each call, so it is kept until the
  // package or the resource is another one.
  const rules = useMemo(
    () => findingRules({ kind: 'userDataResource', packageId: pkg.id, resourceId }),
    [pkg.id, resourceId],
  )
  const editing = usePlayerEditing(draft)
  return (
    <ResourceFrame
      draft={draft}
      subject={rules.subject}
      findings={useResourceFindings(draft, rules)}
      repair={useRepair(draft, editing)}
      deletion={{ kind: 'deleteUserDataResource', resourceId }}
      testId="user-data-resource-page"
    >
      <RowsSection editing={editing} />
      <KeysSection editing={editing} />
      <FieldsSection editing={editing} />
    </ResourceFrame>
  )
}

const findingRules = (subject: ProblemSubject): FindingRules<UserDataResource, UserDataFault> => ({
  subject,
  faultsOf: userDataResourceFaults,
  // The fault travels along as `source`, the field in which `playerRepairOf` looks for the kind of
  // a finding.
  refusalOf: (source) => ({ family: 'userData', subject, tier: 'error', source }),
})

/** What can be done at once about data that the game never reads. */
function useRepair({ resource, edit }: ResourceDraft<UserDataResource, UserDataFault>, { question }: PlayerEditing) {
  const t = useTranslate()
  const { pkg } = usePackagePage()
  const labelOf = useCatalogDisplayLabel(pkg.id)
  const ask = useAskFor()
  const { bound, catalog } = question
  return useCallback(
    (finding: Finding) => {
      // `step.edited` is a whole resource, and the edits below put it in place of the draft
      // without looking at the one they are passed. The step must therefore come from the current
      // draft, which is why `resource` is a dependency: an outdated callback would undo later
      // changes.
      const step = playerRepairOf(finding, { bound, catalog, resource })
      switch (step?.kind) {
        case 'link': {
          const master = bound.pkg.masterDataResources.get(step.masterResourceId)
          // A master resource that the package does not have is named by its id.
          const name = master === undefined ? step.masterResourceId : labelOf(master).label
          return {
            label: t('pages:userDataResourceEditor.repair.link', { name }),
            onSelect: () => edit(() => step.edited),
          }
        }
        case 'unbind':
          return { label: t('pages:userDataResourceEditor.repair.unbind'), onSelect: () => edit(() => step.edited) }
        case 'remove':
          return {
            label: t('pages:resource.delete'),
            // Nothing changes in the draft here; the request for the deletion is all that this
            // does.
            onSelect: () => ask({ kind: 'deleteUserDataResource', resourceId: resource.id }),
          }
        // Also reached without a step, as for findings that are not about unread data or a package
        // that is not editable. No repair is offered then.
        default:
          return undefined
      }
    },
    [bound, catalog, resource, edit, labelOf, ask, t],
  )
}
