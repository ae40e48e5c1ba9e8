import { useMemo } from 'react'
import { AppRoutes, linkTo } from '#core/contract/app-routes.ts'
import type { EditedResource, ResourceField } from '#core/editing/resources/edited-fields.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import type { DiagnosticLine } from '#ui/kit/status/diagnostic-list.tsx'
import { useWordError } from '#ui/kit/status/error-wording-context.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useDraftWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { unfinishedEntries, useUnsavedChangesStore } from '#ui/shell/navigation/unsaved-changes-store.ts'
import { type FieldFinding, findingsOfFields, lineToField, withoutRepetitions } from './field-findings.ts'
import type { FieldGuide } from './field-guide.ts'
import type { FindingGroup } from './findings-column.tsx'
import type { ResourceDraft } from './use-resource-draft.ts'
import type { ResourceFindings } from './use-resource-findings.ts'

type FindingsOnPage = {
  readonly subject: ProblemSubject
  readonly findings: ResourceFindings
  readonly guide: FieldGuide
  /** Opens what adds a resource that is missing; undefined for findings that are mended elsewhere. */
  readonly mend?: ((finding: Finding) => (() => void) | undefined) | undefined
  readonly repair?: ((finding: Finding) => DiagnosticLine['action']) | undefined
}

type WordedFindings = {
  readonly groups: readonly FindingGroup[]
  /** For the rows of the page. */
  readonly ofFields: readonly FieldFinding[]
}

/** The findings of a resource in words: each line leads to its control. */
export function useFindingGroups<Resource extends EditedResource, Problem extends object>(
  draft: ResourceDraft<Resource, Problem>,
  { subject, findings, guide, mend, repair }: FindingsOnPage,
): WordedFindings {
  const t = useTranslate()
  const { lineIn, findingLine, placeText } = useDraftWording(draft.resource)
  const wordError = useWordError()
  const { refusals, failure, whenDeploying, deployedAs, inCode, isCodeCurrent } = findings
  const toCorrect = useMemo(() => withoutRepetitions(findings.toCorrect, findingLine), [findings, findingLine])
  const { registeredSources } = useUnsavedChangesStore()
  const { contested, takenOver, takeStored, isDirty } = draft

  const ofFields = useMemo(
    // What a deployment found may not be true of a field that has been changed since.
    () =>
      findingsOfFields(
        [...refusals, ...toCorrect, ...(isDirty && deployedAs !== 'shown' ? [] : whenDeploying)],
        findingLine,
      ),
    [refusals, toCorrect, whenDeploying, deployedAs, isDirty, findingLine],
  )

  const groups = useMemo(() => {
    const wordLine = lineIn('subject')
    const lineOf = (finding: Finding): DiagnosticLine => {
      const line = { ...wordLine(finding), action: repair?.(finding) }
      return lineToField(line, finding, { guide, mend })
    }
    const nameOf = (field: ResourceField): string => {
      const parameterName = modelFieldIn(field)
      return parameterName === undefined
        ? t(`pages:resource.field.${field as Exclude<ResourceField, `model.${string}`>}`)
        : placeText({ subject, inside: { kind: 'field', parameterName } }, 'row')
    }
    const failureLines = failure === undefined ? [] : [wordError(failure).description]
    return [
      {
        title: t('pages:resource.findings.beforeApplying'),
        lines: [
          ...failureLines.map((message): DiagnosticLine => ({ key: message, severity: 'error', message })),
          ...refusals.map(lineOf),
          ...unfinishedEntries(registeredSources).map(
            ({ sourceId: key, label }): DiagnosticLine => ({
              key,
              severity: 'error',
              message: t('pages:resource.findings.unfinished', { label }),
              onSelect: guide.showUnfinished,
            }),
          ),
        ],
      },
      {
        title: t('pages:resource.findings.changedByOthers'),
        lines: [
          ...contested.map(
            (field): DiagnosticLine => ({
              key: field,
              severity: 'warning',
              message: t('pages:resource.findings.contested', { field: nameOf(field) }),
              action: { label: t('pages:resource.findings.useOther'), onSelect: () => takeStored([field]) },
            }),
          ),
          ...takenOver.map(
            ({ field, childId }): DiagnosticLine => ({
              key: `${field}/${childId}`,
              severity: 'warning',
              message: t('pages:resource.findings.takenOver', { field: nameOf(field) }),
              to: linkTo(AppRoutes.masterResourceUrl(subject.packageId, childId)),
            }),
          ),
        ],
      },
      { title: t('pages:resource.findings.toCorrect'), lines: toCorrect.filter((each) => !isNotice(each)).map(lineOf) },
      { title: t(`pages:resource.findings.whenDeploying.${deployedAs}`), lines: whenDeploying.map(lineOf) },
      { title: t('pages:resource.findings.inCode'), lines: inCode.map(lineOf), isOutdated: !isCodeCurrent },
      { title: t('pages:resource.findings.notes'), lines: toCorrect.filter(isNotice).map(lineOf) },
    ]
  }, [
    t,
    lineIn,
    placeText,
    wordError,
    guide,
    mend,
    repair,
    subject,
    refusals,
    failure,
    toCorrect,
    whenDeploying,
    deployedAs,
    inCode,
    isCodeCurrent,
    contested,
    takenOver,
    takeStored,
    registeredSources,
  ])
  return { groups, ofFields }
}

const isNotice = ({ tier }: Finding): boolean => tier === 'notice'

const MODEL_FIELD = 'model.'

const modelFieldIn = (field: ResourceField): string | undefined =>
  field.startsWith(MODEL_FIELD) ? field.slice(MODEL_FIELD.length) : undefined
