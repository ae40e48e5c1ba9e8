/*
 * Edits a value that is made of members, by resolving its type against the project and the catalog
 * first. A type that can be represented leads to one field for each visible member; a refused one
 * leads to the reason, the findings and the stored JSON. Edits of members go through the record
 * fields, which receive the caller's props together with the resolved declarations. Apart from
 * them, a button can replace the whole value by one without undeclared members.
 */
import type { ComponentType } from 'react'
import type { TextKey } from '#core/messages/text-key.ts'
import {
  type InlineShapeRefusalView,
  type InlineShapeView,
  resolveInlineAssetShapeView,
} from '#core/model/canonical-types/inline-shape-view.ts'
import type { InlineValueRefusal } from '#core/model/canonical-types/inline-value-shape.ts'
import { dropUndeclaredInlineMembers, type InlineMemberShape } from '#core/model/instances/undeclared-members.ts'
import { isStaticObject } from '#core/values/json/static-value.ts'
import { RESERVED_ID } from '#core/values/names/identifiers.ts'
import type { InlinePropertyType } from '#core/values/types/property-type.ts'
import { Button } from '#ui/kit/button.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { StoredJson } from '#ui/pages/value-editors/value-marks.tsx'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import type { PaneEditorProps } from './pane-editor.ts'
import { PaneFindings } from './pane-field.tsx'
import { findingsHere } from './pane-findings.ts'
import { RecordFields } from './record-fields.tsx'

type InlineValueEditorProps = PaneEditorProps<InlinePropertyType> & {
  readonly Editor: ComponentType<PaneEditorProps>
}

/** A value of another type, which stands in the cell itself. */
export function InlineValueEditor(props: InlineValueEditorProps) {
  const { type, declaringPackageId, value, findings } = props
  const { project } = useProjectPage()
  const catalog = useCatalogStore((state) => state.catalog)
  const outcome = resolveInlineAssetShapeView({ project, catalog, type, declaringPackageId })
  if (outcome.kind === 'representable') return <InlineMembers {...props} shape={outcome.shape} />
  // Past the return above the outcome can only be a refusal, which is why it can be spread as the
  // props of the explanation. The stored value stays visible but cannot be edited here.
  return (
    <div className="flex min-w-0 flex-col gap-2">
      <InlineTypeUnavailable {...outcome} />
      <PaneFindings findings={findings} />
      {value !== undefined && value !== null && <StoredJson value={value} />}
    </div>
  )
}

function InlineMembers({ shape, ...props }: InlineValueEditorProps & { readonly shape: InlineShapeView }) {
  const t = useTranslate()
  const { value, onChange, disabled, findings } = props
  // Fields are drawn even when nothing or something other than a record is stored; they then start
  // from an empty record. This alone writes nothing: the stored value stays until a field changes
  // it.
  const record = isStaticObject(value) ? value : {}
  // Nothing refers to a value inside a cell, so that it needs no id. One that is stored can be changed.
  const members = shape.members.filter(({ property: { id } }) => id !== RESERVED_ID || Object.hasOwn(record, id))
  // Taken from the filtered members and not from the shape: an id without a field must not count
  // as a place where a finding is shown.
  const ids = new Set<string | number>(members.map(({ property }) => property.id))
  // Uses the whole shape, so a member hidden by the filter above still counts as declared. The
  // result is compared with the value by identity further down: the button appears only if another
  // value comes back. An absent or null value is passed through unchanged, which keeps the button
  // away.
  const declared =
    value === undefined || value === null ? value : dropUndeclaredInlineMembers(value, memberShape(shape))
  return (
    <div className="flex min-w-0 flex-col gap-2">
      <PaneFindings findings={findingsHere(findings, (step) => ids.has(step))} />
      {value !== undefined && value !== null && !isStaticObject(value) && (
        <>
          <span className="text-muted">{t('pages:masterDataEditor.inlineValue.readOnlyStoredValue')}</span>
          <StoredJson value={value} />
        </>
      )}
      <RecordFields
        {...props}
        record={record}
        fields={members.map(({ property, declaration }) => ({ property, declaringPackageId: declaration.packageId }))}
      />
      {/* Last, so that nobody presses it who only wants to go on typing. */}
      {declared !== value && declared !== undefined && (
        <Button
          size="small"
          disabled={disabled}
          onClick={() => onChange(declared)}
          className="self-start"
          testId="drop-undeclared"
        >
          {t('pages:masterDataEditor.inlineValue.dropUndeclared')}
        </Button>
      )}
    </div>
  )
}

/**
 * Calls itself for nested shapes, so that members are known at every depth. A member a with a
 * nested b becomes the id a, whose nested shape lists the id b. A member without a nested shape
 * ends the descent and gets no nested key at all.
 */
const memberShape = ({ members }: InlineShapeView): InlineMemberShape => ({
  members: members.map(({ property, nested }) => ({
    id: property.id,
    ...(nested !== undefined && { nested: memberShape(nested) }),
  })),
})

/**
 * Every kind of refusal must have an entry, so a new kind does not compile until it has a text. A
 * missing and an unavailable target share one.
 */
const UNAVAILABLE: Readonly<Record<InlineValueRefusal['kind'], TextKey>> = {
  targetTypeMissing: 'pages:masterDataEditor.inlineValue.unavailable.typeMissing',
  targetTypeUnavailable: 'pages:masterDataEditor.inlineValue.unavailable.typeMissing',
  compositionDisabled: 'pages:masterDataEditor.inlineValue.unavailable.packagesDisagree',
  selfContaining: 'pages:masterDataEditor.inlineValue.unavailable.selfContaining',
  keyedType: 'pages:masterDataEditor.inlineValue.unavailable.keyedType',
  memberKindUnsupported: 'pages:masterDataEditor.inlineValue.unavailable.memberKind',
  tooLarge: 'pages:masterDataEditor.inlineValue.unavailable.tooLarge',
}

/** Why the type gives no fields, with the member at fault. */
function InlineTypeUnavailable({ memberPath, refusal }: InlineShapeRefusalView) {
  const t = useTranslate()
  // Names run from the outer member to the inner one: price and amount give "price.amount: "
  // before the reason. With an empty path the reason stands alone.
  const place = memberPath.map(({ name }) => name).join('.')
  const reason = t(UNAVAILABLE[refusal.kind])
  return <p className="text-muted">{place === '' ? reason : `${place}: ${reason}`}</p>
}
