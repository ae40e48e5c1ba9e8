import { useEffect, useMemo, useRef, useState } from 'react'
import { useParams } from 'react-router'
import { componentLabel } from '#core/messages/labels/component-labels.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { UiComponentDefinition } from '#core/model/ui-components/component-definition.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { UiComponentDefinitionId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { MenuItem } from '#ui/kit/popups/menu.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useEditMenu } from '#ui/pages/master-data-grid/rows/use-edit-menu.ts'
import { useAskFor } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldEditsContext } from '#ui/pages/resource/field-edits.ts'
import { findingsOfFields, lineToField } from '#ui/pages/resource/field-findings.ts'
import { FieldGuide } from '#ui/pages/resource/field-guide.ts'
import { FieldPage } from '#ui/pages/resource/field-page.tsx'
import { TAKES_EDIT_COMMANDS } from '#ui/shell/frame/edit-commands.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { usePackageValidation } from '#ui/shell/hooks/use-package-validation.ts'
import { useRouteErrorNavigation } from '#ui/shell/hooks/use-route-error-navigation.ts'
import {
  ComponentEditingContext,
  ComponentReadsContext,
  OtherClassesContext,
  useComponentEdits,
  useShownComponent,
} from './component-editing.ts'
import { ItemSection } from './item-table.tsx'
import { ShownTarget } from './shown-target.tsx'

/** The page of one UI component. */
export function UiComponentPage() {
  const { pkg } = usePackagePage()
  const { definitionId: typed = '' } = useParams()
  const definitionId = Result.valueOrUndefined(UiComponentDefinitionId.create(typed))
  const definition = definitionId && pkg.uiComponents.get(definitionId)
  const { notifyInvalidUrl, notifyMissing } = useRouteErrorNavigation(pkg.id)
  const isInvalid = definitionId === undefined
  const isMissing = definition === undefined
  useEffect(() => {
    if (isInvalid) notifyInvalidUrl('uiComponent')
    else if (isMissing) notifyMissing('uiComponent')
  }, [isInvalid, isMissing, notifyInvalidUrl, notifyMissing])
  return definition === undefined ? null : (
    <UiComponentEditor key={`${pkg.id}/${definition.id}`} definition={definition} />
  )
}

function UiComponentEditor({ definition }: { definition: UiComponentDefinition }) {
  const t = useTranslate()
  const ask = useAskFor()
  const { project, pkg, isEditable } = usePackagePage()
  const [guide] = useState(() => new FieldGuide())
  const shown = useShownComponent(definition)
  const { editing, fieldEdits } = useComponentEdits(definition, shown)
  const undoPlace = useRef<HTMLSpanElement>(null)
  useEditMenu(undoPlace, {
    undo: () => editing.restore('undo'),
    redo: () => editing.restore('redo'),
  })
  const { id: definitionId, target } = definition
  const { groups, ofFields, findings } = useComponentFindings(definitionId, guide)
  return (
    <FieldPage
      title={componentLabel(target, pkg.id, project, t)}
      note={t('pages:uiComponent.note')}
      menu={
        isEditable ? (
          <MenuItem
            destructive
            onSelect={() => ask({ kind: 'deleteUiComponent', definitionId })}
            testId="delete-ui-component"
          >
            {t('pages:resource.delete')}
          </MenuItem>
        ) : undefined
      }
      groups={groups}
      ofFields={ofFields}
      guide={guide}
      scrollKey={`component.${definitionId}`}
      testId="ui-component-page"
      headerTestId="ui-component-header"
    >
      <ComponentEditingContext value={editing}>
        <FieldEditsContext value={fieldEdits}>
          <ComponentReadsContext value={shown.reads}>
            <OtherClassesContext value={shown.otherClasses}>
              <span ref={undoPlace} hidden {...(isEditable && TAKES_EDIT_COMMANDS)} />
              <ShownTarget target={target} />
              <ItemSection definition={definition} findings={findings} />
            </OtherClassesContext>
          </ComponentReadsContext>
        </FieldEditsContext>
      </ComponentEditingContext>
    </FieldPage>
  )
}

const NO_FINDINGS: readonly Finding[] = []

function useComponentFindings(definitionId: UiComponentDefinitionId, guide: FieldGuide) {
  const t = useTranslate()
  const { pkg } = usePackagePage()
  const { findingLine, lineIn } = useFindingWording()
  const validation = usePackageValidation(pkg.id, { priority: true })
  const subject: ProblemSubject = { kind: 'uiComponent', packageId: pkg.id, definitionId }
  const findings = validation?.details.findingsOf(subject) ?? NO_FINDINGS
  return useMemo(() => {
    const lineOf = lineIn('subject')
    const lines = findings.map((finding) => lineToField(lineOf(finding), finding, { guide }))
    return {
      findings,
      groups: [{ title: t('pages:resource.findings.toCorrect'), lines }],
      ofFields: findingsOfFields(findings, findingLine),
    }
  }, [t, findings, findingLine, lineIn, guide])
}
