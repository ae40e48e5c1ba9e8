/*
 * Draws one field of a request as a row and, where the field is filled in parts, the rows of what
 * stands inside it. MappedField and Parts call each other down the nesting, handing on the same
 * entries; each level picks out its own by path. Mappings that match no known field end in
 * StoredMapping, so they stay visible and removable. Edits go through change from the
 * OutputContext as functions of the present mappings, not of those that were drawn.
 */
import { Plus } from 'lucide-react'
import { useContext } from 'react'
import { type FormField, getInnerModelFormFields } from '#core/catalog/schema/form-schema.ts'
import { acceptsNull } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { MappingEntry } from '#core/editing/action-transforms/mapping-groups.ts'
import { mappingKindOffers } from '#core/editing/action-transforms/mapping-kinds.ts'
import { startElement } from '#core/editing/action-transforms/start-output.ts'
import { groupParameterPathsByIndex, reindexParameterPaths } from '#core/editing/bindings/array-elements.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import type { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import { appendNextArrayElement, writeMapping } from '#core/model/action-transforms/output-mapping-editing.ts'
import { OutputMappingLeaf } from '#core/transforms/requests/mapping-leaf.ts'
import { mappingConditions } from '#core/transforms/transform-checks/outputs/mapping-validation.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { BindingParameterPath, isSameOrDescendantPropertyPath } from '#core/values/paths/property-path.ts'
import { Button } from '#ui/kit/button.tsx'
import { Switch } from '#ui/kit/fields/check-box.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import type { BindingFieldProps } from '#ui/pages/master-data-resource/fields/binding-field-props.ts'
import { fieldsInForce } from '#ui/pages/master-data-resource/fields/visible-fields.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import { SourceField } from '#ui/pages/resource/source-field.tsx'
import { useKeptParts } from '#ui/pages/resource/use-kept-modes.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { MappedValue, MappingText } from './mapped-value.tsx'
import { fittingKeys } from './mapped-values.ts'
import { fillFrom, type MappingSource, mappingSourceOf, mappingSources, switchField } from './mapping-changes.ts'
import { OutputContext } from './output-context.ts'
import { useEditing } from './transform-editing.ts'

/**
 * The entries are passed down unnarrowed, so a nested field has to find its own mapping by its
 * full path.
 */
type MappedFieldProps = Omit<BindingFieldProps, 'bindings' | 'note'> & {
  /** All that fills the top-level field in which this one stands. */
  readonly entries: readonly MappingEntry[]
}

/** One field of a request with all that stands inside it. */
export function MappedField({ field: slot, path, entries, level = 0, label, end }: MappedFieldProps) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const catalog = useCatalogStore((state) => state.catalog)
  const { isEditable, transform, imports } = useEditing()
  const { scope, actionName, change } = useContext(OutputContext)
  const { type } = slot
  // Remembers the mappings of the parts while the field as a whole has another source.
  const { keep, kept } = useKeptParts<OutputParameterMapping>(path)
  // A mapping at exactly this path fills the field as a whole.
  const entry = entries.find(({ mapping }) => mapping.parameterName === path)
  // The path test also matches the field itself, hence the check that there is no entry: this is
  // true just when something deeper is filled.
  const hasParts = entries.some(({ mapping }) => isSameOrDescendantPropertyPath(mapping.parameterName, path)) && !entry
  const canHold = isFilledInParts(type, path)
  // A list with mappings for its positions 0 and 1 is in parts, and so is one with no mapping at
  // all. A fixed value ['a', 'b'] at the path of the list itself is an entry, so the list then
  // counts as filled whole.
  const isInParts = canHold && entry === undefined
  // A given end marks an element of a list, even when it is null because nobody can edit. Elements
  // are taken away by their own button, so they get no switch.
  const isOptional = acceptsNull(slot) && end === undefined
  // A required field is shown even when nothing fills it yet; an optional one without mappings
  // counts as switched off.
  const isShown = entry !== undefined || hasParts || !isOptional
  const parts = type.kind === 'array' ? 'elements' : 'fields'
  // A plain field without a mapping comes out as 'static' here, the fallback of mappingSourceOf.
  const source = isInParts ? parts : mappingSourceOf(entry?.mapping)
  const text = fieldText(slot, language)
  const name = label ?? text.label

  // Worked out on each call, not kept from one drawing to the next, so the list of sources and the
  // choice itself rest on the same rules.
  const offersFor = () => {
    const target = OutputMappingLeaf.resolveByName(catalog, actionName, path)
    // A field that holds others is offered no key of a resource. For the rest, a path that
    // resolves to no target gives no keys either.
    const keys = canHold ? [] : fittingKeys(imports, target)
    const offers = mappingKindOffers({
      transformParameters: transform.parameters.toArray(),
      schemaType: type,
      mappingTarget: target,
      mountableResourceRefKeys: keys.map(({ option }) => option.id),
      currentMappingKind: entry?.mapping.kind,
      preserveResourceKeyWhenCurrent: true,
    })
    // The offers tell which kinds are possible; fillFrom also needs the keys themselves, to build
    // the mapping from the first.
    return { ...offers, keys }
  }
  const filled = { path, slot }
  // A list inside another field cannot be filled in parts, so it gets no 'elements' source and may
  // be entered whole as a fixed value.
  const sources = () => mappingSources(offersFor().availableKinds, source, canHold ? parts : undefined)
  function choose(next: MappingSource) {
    const { compatibleParams, keys } = offersFor()
    // Must come before the change, which replaces the parts. When the parts are chosen again,
    // kept() hands them back to fillFrom; if it has none, fillFrom derives them from the whole
    // value.
    if (isInParts) keep(entries.map(({ mapping }) => mapping))
    change((present) => fillFrom(present, filled, next, { parameters: compatibleParams, keys, parts: kept() }))
  }
  const put = (mapping: OutputParameterMapping) =>
    change((present) => {
      // Looked up in the present mappings, because a position from the last drawing could be
      // outdated. A result of -1 becomes undefined: there is no mapping to replace yet.
      const index = present.findIndex(({ parameterName }) => parameterName === path)
      return writeMapping({ mappings: present, mapping, bindingIndex: index < 0 ? undefined : index })
    })
  const toggle = (isOn: boolean) => change((present) => switchField(present, filled, isOn))
  return (
    <>
      <FieldRow
        field={{ scope, path }}
        label={name}
        name={label === undefined ? text.name : undefined}
        tip={text.tip}
        isRequired={!isOptional && label === undefined}
        level={level}
        hasRowsInside={isInParts}
        end={
          end ?? (isEditable && isOptional && <Switch aria-label={name} checked={isShown} onCheckedChange={toggle} />)
        }
      >
        {!isShown || (!isEditable && entry === undefined && !isInParts) ? (
          <span className="py-1 text-muted">{t('pages:resource.notSet')}</span>
        ) : !isEditable ? (
          entry && <MappingText mapping={entry.mapping} field={slot} />
        ) : (
          <div className="flex flex-wrap items-center gap-1">
            {isInParts && type.kind === 'array' && (
              <Button
                variant="quiet"
                size="small"
                onClick={() =>
                  change((present) =>
                    appendNextArrayElement(present, slot.name, (element) => startElement(type.elementType, element)),
                  )
                }
                testId={`add-element-${path}`}
                className="-ml-2"
              >
                <Plus aria-hidden="true" />
                {t('pages:masterDataResourceEditor.add')}
              </Button>
            )}
            {isInParts && type.kind === 'array' && !hasParts && offersFor().compatibleParams.length > 0 && (
              <Button variant="quiet" size="small" onClick={() => choose('parameter')}>
                {t('pages:masterDataResourceEditor.wholeList')}
              </Button>
            )}
            <SourceField source={source} sources={sources} onChooseSource={choose}>
              {!isInParts && <MappedValue mapping={entry?.mapping} field={slot} path={path} onChange={put} />}
            </SourceField>
          </div>
        )}
      </FieldRow>
      {isInParts && isShown && <Parts field={slot} path={path} entries={entries} level={level + 1} />}
    </>
  )
}

/** A request can name single positions of its own lists alone. */
const isFilledInParts = (type: CatalogSchemaType, path: BindingParameterPath): boolean =>
  type.kind === 'innerModel' || (type.kind === 'array' && BindingParameterPath.isTopLevel(path))

type PartsProps = Pick<MappedFieldProps, 'field' | 'path' | 'entries'> & { readonly level: number }

/** The elements of a list, or the fields of an object. */
function Parts({ field, path, entries, level }: PartsProps) {
  // The hooks stand before the branches on the type, since React needs them called in the same
  // order on each render.
  const t = useTranslate()
  const catalog = useCatalogStore((state) => state.catalog)
  const { isEditable } = useEditing()
  const { change } = useContext(OutputContext)
  const { type, name } = field
  const mappings = entries.map(({ mapping }) => mapping)
  if (type.kind === 'array') {
    // An element borrows the field of its list, name included, but has its own type, and the
    // requirement of the list does not carry over to it.
    const element: FormField = { ...field, type: type.elementType, requirement: Requirement.always() }
    // The positions come from the stored paths, so a gap stays a gap: mappings at 0 and 2 give
    // rows labelled 1 and 3. The comparison is numeric because the default sort would put 10
    // before 2.
    const indexes = Array.from(groupParameterPathsByIndex(mappings, path).keys()).sort((a, b) => a - b)
    return indexes.map((index) => (
      <MappedField
        // Those behind a removed one take its place.
        key={index}
        field={element}
        path={BindingParameterPath.element(path, index)}
        entries={entries}
        level={level}
        label={String(index + 1)}
        end={
          isEditable ? (
            <RemoveButton
              name={`${name} ${index + 1}`}
              onRemove={() => change((present) => reindexParameterPaths(present, path, index))}
            />
          ) : null
        }
      />
    ))
  }
  // Lists and objects alone have parts; this also narrows the type for the lines below.
  if (type.kind !== 'innerModel') return null
  const members = getInnerModelFormFields(catalog, type)
  // Which members apply can depend on what the other mappings say, so this is worked out anew from
  // the current ones.
  const inForce = new Set(fieldsInForce(members, mappingConditions(mappings), path).map((member) => member.name))
  const pathOf = (member: FormField) => BindingParameterPath.child(path, member.name)
  // A member counts as filled by something deeper inside it too. Such a member is shown even when
  // it is not in force, since its mappings would otherwise be stored without a row.
  const isFilled = (member: FormField) =>
    mappings.some(({ parameterName }) => isSameOrDescendantPropertyPath(parameterName, pathOf(member)))
  // Mappings inside this object that belong to no member: if the object box knows just size, then
  // box.color is one. Those under a known member are left to the row of that member.
  const strays = entries.filter(
    ({ mapping: { parameterName } }) =>
      parameterName !== path &&
      isSameOrDescendantPropertyPath(parameterName, path) &&
      !members.some((member) => isSameOrDescendantPropertyPath(parameterName, pathOf(member))),
  )
  return (
    <>
      {members
        .filter((member) => inForce.has(member.name) || isFilled(member))
        .map((member) => (
          <MappedField key={member.name} field={member} path={pathOf(member)} entries={entries} level={level} />
        ))}
      {strays.map((entry) => (
        <StoredMapping key={entry.index} entry={entry} level={level} />
      ))}
      {members.length === 0 && <span className="text-muted">{t('pages:resource.notSet')}</span>}
    </>
  )
}

/** What fills a field that the action does not have: it can only be taken away. */
export function StoredMapping({ entry: { mapping }, level = 0 }: { entry: MappingEntry; level?: number }) {
  const { isEditable } = useEditing()
  const { scope, change } = useContext(OutputContext)
  // With no field to give a label, the path itself serves as one. It also decides what is removed:
  // mappings at exactly this path, not those beneath it.
  const { parameterName } = mapping
  return (
    <FieldRow
      field={{ scope, path: parameterName }}
      label={parameterName}
      level={level}
      end={
        isEditable && (
          <RemoveButton
            name={parameterName}
            onRemove={() => change((present) => present.filter((other) => other.parameterName !== parameterName))}
          />
        )
      }
    >
      <MappingText mapping={mapping} />
    </FieldRow>
  )
}
