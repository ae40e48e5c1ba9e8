/*
 * Makers for the plain objects by which scripts say where a UI item takes its value and which
 * items a component has. Each call returns an object with its `kind` filled in and checks nothing
 * at run time. The `satisfies` clauses tie the names to the declared surface of the DSL and to the
 * kinds of the model, so a new kind without a maker is a type error.
 */
import type { UiComponentItemKind } from '#core/model/ui-components/component-item.ts'
import type { UiValueSource } from '#core/model/ui-components/value-source.ts'
import type * as Dsl from '#dsl/index.d.ts'
import { asWritten } from './as-written.ts'
import type { UiItemSpec, UiSourceSpec } from './definition-types.ts'

type UiBand = Omit<Extract<UiSourceSpec, { kind: 'tableBand' }>, 'kind'>

const source = (made: UiSourceSpec): UiSourceSpec => made

export const UiSource = {
  prop: (propertyName) => source({ kind: 'property', propertyName }),
  inheritedProp: (propertyId) => source({ kind: 'inheritedProperty', propertyId }),
  literal: (value) => source({ kind: 'literal', value }),
  foreignRow: (type, rowId, propertyName) => source({ kind: 'foreignRow', type: asWritten(type), rowId, propertyName }),
  tableBand: (band) => source({ kind: 'tableBand', ...asWritten<UiBand>(band) }),
} satisfies typeof Dsl.UiSource & Record<Exclude<UiValueSource['kind'], 'unset' | 'property'>, unknown>

/**
 * `kind` and `componentClassName` come after the spread, so members of those names in `spec`
 * cannot replace them.
 */
const item =
  (kind: UiComponentItemKind) =>
  (componentClassName: string, spec: object): UiItemSpec =>
    asWritten({ ...spec, kind, componentClassName })

export const UiItem = {
  label: item('label'),
  countdown: item('countdown'),
  value: item('value'),
  image: item('image'),
  gauge: item('gauge'),
  buttonAction: item('buttonAction'),
  activeToggle: item('activeToggle'),
  interactable: item('interactable'),
  templateLabel: item('templateLabel'),
} satisfies typeof Dsl.UiItem & Record<UiComponentItemKind, unknown>
