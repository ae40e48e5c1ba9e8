/*
 * Puts together the editor page of one master data resource. The route reads the id, checks that
 * the package has it and then renders the editor. There the draft is the shared state: findings,
 * row properties, repairs and the sections are all worked out from it. The frame gets the findings
 * with their repairs, and the sections inside it show rows, fields, actions and what lies below.
 */
import { useMemo } from 'react'
import { deployFindingsOfEdit } from '#core/editing/resources/deploy-findings.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MasterDataFault } from '#core/transforms/saving/master-data-errors.ts'
import { masterDataResourceFaults } from '#core/validation/resources/master-data-checks.ts'
import { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { ResourceFrame } from '#ui/pages/resource/resource-frame.tsx'
import { ResourceRoute } from '#ui/pages/resource/resource-route.tsx'
import { useMasterDataDraft } from '#ui/pages/resource/use-master-data-draft.ts'
import { type FindingRules, useResourceFindings } from '#ui/pages/resource/use-resource-findings.ts'
import { ActionsSection } from './actions/actions-section.tsx'
import { BelowSection } from './below-section.tsx'
import { useRowProperties } from './fields/binding-editing.ts'
import { FieldsSection } from './fields/fields-section.tsx'
import { RowsSection } from './rows-section.tsx'
import { useFindingRepair } from './use-finding-repair.ts'
import { useMissingChild } from './use-missing-child.ts'

/** The page of one resource for master data. */
export const MasterDataResourceEditorPage = () => (
  <ResourceRoute
    readId={MasterDataResourceId.create}
    has={({ masterDataResources }, id) => masterDataResources.has(id)}
    Editor={MasterDataResourceEditor}
  />
)

function MasterDataResourceEditor({ resourceId }: { resourceId: MasterDataResourceId }) {
  const draft = useMasterDataDraft(resourceId)
  const { pkg } = usePackagePage()
  // Keeps the same rules object until the package or the resource changes, so the findings hook
  // does not see new rules on every render.
  const rules = useMemo(
    () => findingRules({ kind: 'masterDataResource', packageId: pkg.id, resourceId }),
    [pkg.id, resourceId],
  )
  const findings = useResourceFindings(draft, rules)
  // Worked out once and shared by the repair and by the field and action sections, so a repair
  // offers properties from the same rows as the fields.
  const rows = useRowProperties(draft.resource)
  // Two of the properties below call hooks in place. They must run on every render, so no early
  // return or condition may come before them.
  return (
    <ResourceFrame
      draft={draft}
      subject={rules.subject}
      findings={findings}
      mend={useMissingChild(draft.resource)}
      repair={useFindingRepair({ draft, rows })}
      deletion={{ kind: 'deleteMasterDataResource', resourceId }}
      testId="master-data-resource-page"
    >
      <RowsSection draft={draft} />
      <FieldsSection draft={draft} rows={rows} />
      <ActionsSection draft={draft} rows={rows} />
      <BelowSection resource={draft.resource} />
    </ResourceFrame>
  )
}

/**
 * Binds the general findings hook to master data: how a draft is checked, how a refusal is worded
 * as a finding and how deployment findings are got.
 */
const findingRules = (subject: ProblemSubject): FindingRules<MasterDataResource, MasterDataFault> => ({
  subject,
  faultsOf: masterDataResourceFaults,
  // A refused edit becomes an error on the same subject as the other findings, so it is shown with
  // those of this resource.
  refusalOf: (source) => ({ family: 'masterData', subject, tier: 'error', source }),
  deployFindingsOf: deployFindingsOfEdit,
})
