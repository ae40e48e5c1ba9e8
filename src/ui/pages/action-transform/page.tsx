/*
 * Opens the action transform that the URL names and shows its editor, or reports an address that
 * leads to none. The outer component resolves the id and mounts one editor per package and
 * transform. The editor creates the editing state once and passes it down through two contexts, so
 * that the sections for parameters, outputs and imports work on the same transform. Validation
 * findings are turned into lines and field messages and go to the surrounding field page together
 * with the guide that both use.
 */
import { useEffect, useMemo, useState } from 'react'
import { useParams } from 'react-router'
import { formatActionCategory } from '#core/messages/labels.ts'
import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { ActionTransformId } from '#core/values/names/identifiers.ts'
import { ActionTransformName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { MenuItem } from '#ui/kit/popups/menu.tsx'
import { type LateText, refusalOf } from '#ui/kit/status/error-wording-context.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useAskFor } from '#ui/pages/package/dialog-requests.ts'
import { isRequestAnswered } from '#ui/pages/package/package-dialogs.tsx'
import { PageName } from '#ui/pages/package/page-name.tsx'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldEditsContext } from '#ui/pages/resource/field-edits.ts'
import { findingsOfFields, lineToField } from '#ui/pages/resource/field-findings.ts'
import { FieldGuide } from '#ui/pages/resource/field-guide.ts'
import { FieldPage } from '#ui/pages/resource/field-page.tsx'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { usePackageValidation } from '#ui/shell/hooks/use-package-validation.ts'
import { useRouteErrorNavigation } from '#ui/shell/hooks/use-route-error-navigation.ts'
import { ImportsSection } from './imports.tsx'
import { OutputsSection } from './outputs-section.tsx'
import { ParametersSection } from './parameter-table.tsx'
import { TransformEditingContext, useTransformEditing } from './transform-editing.ts'

/** The page of one action transform. */
export function ActionTransformEditorPage() {
  const { pkg } = usePackagePage()
  const { transformId: typed = '' } = useParams()
  // Text that is no well-formed id becomes undefined here, which is kept apart from a well-formed
  // id that the package doesn't have.
  const transformId = Result.valueOrUndefined(ActionTransformId.create(typed))
  const transform = transformId && pkg.actionTransforms.get(transformId)
  const { notifyInvalidUrl, notifyMissing } = useRouteErrorNavigation(pkg.id)
  // An invalid id also leaves the transform undefined, so both flags are true then. The effect
  // must ask for the invalid one first, or a malformed address would be reported as a missing
  // transform.
  const isInvalid = transformId === undefined
  const isMissing = transform === undefined
  // Runs after the render, since navigation is a side effect; the component renders nothing in the
  // meantime. It also runs when the transform disappears while the page is open, for example by
  // deletion.
  useEffect(() => {
    if (isInvalid) notifyInvalidUrl('actionTransform')
    else if (isMissing) notifyMissing('actionTransform')
  }, [isInvalid, isMissing, notifyInvalidUrl, notifyMissing])
  return transform === undefined ? null : (
    <ActionTransformEditor key={`${pkg.id}/${transform.id}`} transform={transform} />
  )
}

/**
 * Expects to be mounted anew for another transform, which the key at its call ensures. Without
 * that key the guide below would be carried over from one transform to the next.
 */
function ActionTransformEditor({ transform }: { transform: ActionTransform }) {
  const t = useTranslate()
  const ask = useAskFor()
  const editing = useTransformEditing(transform)
  // The initializer runs on the first render only, so the same instance lasts as long as the
  // editor. The memo of the findings depends on it and would be computed again on each render with
  // a new one.
  const [guide] = useState(() => new FieldGuide())
  const { id: transformId, name, category } = transform
  const { isEditable, tryEdit } = editing
  // Returns the reason for a refusal, or undefined when the name was taken. Surrounding blanks are
  // cut first, so ' Open ' is checked and stored as 'Open'. A name that fails the check never
  // reaches tryEdit, which can still refuse the edit itself.
  function rename(typed: string): LateText | undefined {
    const next = ActionTransformName.create(typed.trim())
    if (next.kind === 'failure') return refusalOf(Result.mapError(next, toApplicationError))
    return tryEdit((present) => ({ ...present, name: next.value }))
  }
  return (
    <FieldPage
      title={
        isEditable ? (
          <PageName label={t('pages:actionTransformEditor.name')} name={name} rename={rename} testId="transform-name" />
        ) : (
          name
        )
      }
      note={formatActionCategory(t, category)}
      menu={
        isEditable && isRequestAnswered('deleteActionTransform') ? (
          <MenuItem
            destructive
            onSelect={() => ask({ kind: 'deleteActionTransform', transformId })}
            testId="delete-transform"
          >
            {t('pages:resource.delete')}
          </MenuItem>
        ) : undefined
      }
      {...useTransformFindings(transformId, guide)}
      guide={guide}
      scrollKey={`transform.${transformId}`}
      testId="action-transform-page"
      headerTestId="transform-header"
    >
      <TransformEditingContext value={editing}>
        <FieldEditsContext value={editing.fieldEdits}>
          <ParametersSection />
          <OutputsSection />
          <ImportsSection />
        </FieldEditsContext>
      </TransformEditingContext>
    </FieldPage>
  )
}

/**
 * Gives the two props that the field page gets by spreading: the lines for its list of findings
 * and the messages for the single fields.
 */
function useTransformFindings(actionTransformId: ActionTransformId, guide: FieldGuide) {
  const t = useTranslate()
  const { pkg } = usePackagePage()
  const { findingLine, lineIn } = useFindingWording()
  const validation = usePackageValidation(pkg.id, { priority: true })
  return useMemo(() => {
    const subject: ProblemSubject = { kind: 'actionTransform', packageId: pkg.id, actionTransformId }
    // Until there is a validation result the list is empty, so the page shows no findings instead
    // of waiting.
    const findings = validation?.details.findingsOf(subject) ?? []
    const lineOf = lineIn('subject')
    const lines = findings.map((finding) => lineToField(lineOf(finding), finding, { guide }))
    return {
      groups: [{ title: t('pages:resource.findings.toCorrect'), lines }],
      ofFields: findingsOfFields(findings, findingLine),
    }
  }, [t, pkg.id, actionTransformId, validation, findingLine, lineIn, guide])
}
