import { useMemo } from 'react'
import type { DeployTemplatePreparation } from '#core/deploy/template/preparation/template-preparation.ts'
import type { DeployedPackage } from '#core/deploy/template/template-build-context.ts'
import { type DeployLine, type DeployLines, deployLines, deployLineText } from '#core/messages/deploy/deploy-lines.ts'
import { formatDeployStackNameRefusal } from '#core/messages/deploy/stack-names.ts'
import { findingUrl } from '#core/messages/findings/finding-fields.ts'
import { type FindingNames, namesForDraft } from '#core/messages/findings/finding-names.ts'
import { placeText, placeUrl, rowsUrl, type ShownAround } from '#core/messages/findings/finding-places.ts'
import { findingLine, findingText, placedLine } from '#core/messages/findings/finding-text.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { type FindingText, textLine } from '#core/messages/findings/wording-table.ts'
import { languageOf } from '#core/messages/language.ts'
import { formatInstanceResolutionIssue, type TableIssue } from '#core/messages/rows/hosting.ts'
import { formatRowCompositionConflict } from '#core/messages/rows/row-conflicts.ts'
import { wordLaidTransform } from '#core/messages/transforms/laid-transforms.ts'
import type { StackNameRefusal } from '#core/model/package-sources/stack-name.ts'
import type { Project } from '#core/model/project/project.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { isUserDataResource, type UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { ValidationTier } from '#core/rows/checks/cell-causes.ts'
import type { FindingPlace } from '#core/rows/checks/finding-place.ts'
import type { RowCompositionConflict } from '#core/rows/composition/overlay-evaluation.ts'
import type { ActionPropertyTransformDiagnostic } from '#core/transforms/transform-checks/overlays/overlay-transform-diagnostics.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import type { WordedFinding } from '#core/validation/packages/place-of.ts'
import type { DiagnosticLine } from '#ui/kit/status/diagnostic-list.tsx'
import type { Severity } from '#ui/kit/status/status-tokens.ts'
import { useLanguage, useTranslateFindings } from '#ui/kit/use-translate.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { inSimpleMode, useIsSimpleMode } from './use-mode-translate.ts'
import { useProjectPage } from './use-project-page.ts'

/** Findings in the words of the window. Whoever keeps one keeps the finding, and words it where it is drawn. */
export type FindingWording = {
  readonly findingText: (finding: WordedFinding) => FindingText
  readonly findingLine: (finding: WordedFinding) => string
  readonly placeText: (place: FindingPlace, shown: ShownAround) => string
  /** A line for lists on a page that shows so much already. */
  readonly lineIn: (shown: ShownAround) => (finding: Finding) => DiagnosticLine
  /** What is wrong with a transform that an extension lays over an action. */
  readonly laidTransformLine: (diagnostic: ActionPropertyTransformDiagnostic) => string
  /** Why nobody can edit the rows of a table. */
  readonly tableIssueLine: (issue: TableIssue) => string
  /** On what packages disagree in a row. */
  readonly rowConflictLine: (conflict: RowCompositionConflict) => string
  /** What is wrong with what a package sends. `placeText` gives the words before a line, `placeUrl` its address. */
  readonly deployLines: (preparation: DeployTemplatePreparation, built: DeployedPackage) => DeployLines
  /** The whole line with the names of its first rows; leads to the first of them. */
  readonly deployLineIn: (shown: ShownAround) => (line: DeployLine) => DiagnosticLine
  /** Why a package cannot be sent to the stack of this name. */
  readonly stackNameLine: (refusal: StackNameRefusal) => string
}

const SEVERITIES: Readonly<Record<ValidationTier, Severity>> = { notice: 'info', warning: 'warning', error: 'error' }

/** For the moment in which the texts are being loaded. */
const UNREAD: FindingWording = {
  findingText: () => ({ fact: '' }),
  findingLine: () => '',
  placeText: () => '',
  lineIn: () => (finding) => lineOf(finding, ''),
  laidTransformLine: () => '',
  tableIssueLine: () => '',
  rowConflictLine: () => '',
  deployLines: () => ({ blocking: [], others: [] }),
  deployLineIn: () => (line) => deployLineOf(line, ''),
  stackNameLine: () => '',
}

const wordingWith = (names: FindingNames): FindingWording => ({
  findingText: (finding) => findingText(finding, names),
  findingLine: (finding) => findingLine(finding, names),
  placeText: (place, shown) => placeText(place, names, shown),
  lineIn: (shown) => (finding) => lineOf(finding, placedLine(finding, names, shown), findingUrl(finding, names)),
  laidTransformLine: (diagnostic) => textLine(wordLaidTransform(diagnostic, names), names.t),
  tableIssueLine: (issue) => textLine(formatInstanceResolutionIssue(issue, names), names.t),
  rowConflictLine: (conflict) => textLine(formatRowCompositionConflict(conflict, names), names.t),
  deployLines: (preparation, built) => deployLines(preparation, built, names),
  deployLineIn: (shown) => (line) => deployLineOf(line, deployLineText(line, names, shown), deployLineUrl(line, names)),
  stackNameLine: (refusal) => textLine(formatDeployStackNameRefusal(refusal, names), names.t),
})

const lineOf = (finding: Finding, message: string, to?: string): DiagnosticLine => ({
  key: finding.key,
  severity: SEVERITIES[finding.tier],
  message,
  to,
})

const deployLineUrl = ({ place, rows, finding }: DeployLine, names: FindingNames): string | undefined =>
  finding === undefined
    ? (rowsUrl(
        place,
        rows.map((row) => row.place),
      ) ?? placeUrl(place))
    : findingUrl(finding, names)

const deployLineOf = ({ key, tier }: DeployLine, message: string, to?: string): DiagnosticLine => ({
  key,
  severity: SEVERITIES[tier],
  message,
  to,
})

export const useFindingWording = (): FindingWording => useFindingWordingOf(useProjectPage().project)

/** The same for what is drawn beside the pages. */
export function useFindingWordingOf(project: Project): FindingWording {
  const names = useFindingNames(project)
  return useMemo(() => (names === undefined ? UNREAD : wordingWith(names)), [names])
}

/** The same for findings of an edited resource, which are about the actions and rows that it has now. */
export function useDraftWording(draft: MasterDataResource | UserDataResource): FindingWording {
  const names = useFindingNames(useProjectPage().project)
  const programs = isUserDataResource(draft) ? [] : MasterDataResource.programScopes(draft)
  const actions = programs.map(({ program }) => (program?.kind === 'concrete' ? program.actionName : '')).join()
  // biome-ignore lint/correctness/useExhaustiveDependencies: nothing else of the draft has a say in them
  return useMemo(
    () => (names === undefined ? UNREAD : wordingWith(namesForDraft(names, draft))),
    [names, actions, draft.ownMountPath],
  )
}

/** What the things of a project are called, until something other than a row changes; nothing while texts are loaded. */
export function useFindingNames(project: Project | undefined): FindingNames | undefined {
  const translate = useTranslateFindings()
  const isSimple = useIsSimpleMode()
  const t = translate && isSimple ? inSimpleMode(translate) : translate
  const language = useLanguage()
  const catalog = useCatalogStore((state) => state.catalog)
  // biome-ignore lint/correctness/useExhaustiveDependencies: names follow from the structure alone
  return useMemo(
    () =>
      project &&
      t &&
      findingNamesOf({
        project,
        catalog,
        t,
        language: languageOf(language),
        reader: 'window',
        hasLabels: isSimple,
      }),
    [project?.structure, catalog, t, language, isSimple],
  )
}
