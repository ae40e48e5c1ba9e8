/*
 * Switches a field of a master data resource to another kind of binding and checks what it then
 * holds. The helper collects what the switch needs from a built project and the real catalog: the
 * present binding, the slot and the fitting properties. It boils the outcome down to one value, so
 * that a table row can state it.
 */
import { expect, test } from 'vitest'
import { getModelFormSchema } from '#core/catalog/schema/form-schema.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { propertyChoices } from '#core/rows/binding-analysis/choices/property-choices.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog, catalogModel } from '#fixtures/real-catalog.ts'
import { resolveBindingKindSwitch, type SwitchableKind } from './kind-switch.ts'

/**
 * `stackingLimit` is the one field given a value, so its switch to `static` shows that a present 5
 * is kept.
 */
const project = buildProject({
  game: {
    types: {
      Kind: { properties: { stackingLimit: 'int64', note: 'string' } },
      Item: { properties: { sortValue: 'string', kind: 'ref Kind', open: 'bool', order: 'int32', place: 'int32' } },
    },
    masterData: {
      Item: { model: 'inventory/ItemModel', mount: 'Item', bindings: { stackingLimit: 'static 5' } },
    },
  },
})
const bound = requirePackage(project, PackageId.trusted('game'))
const { serviceName: service, name: modelName } = catalogModel('inventory/ItemModel')
const schema = Result.unwrap(getModelFormSchema({ catalog, service, modelName }))

function switched(field: string, newKind: SwitchableKind): unknown {
  const resource = bound.pkg.masterDataResources.get(MasterDataResourceId.trusted('md_Item'))
  const slot = schema.find(({ name }) => name === field)
  // The switch accepts a missing slot and would start a static value as an empty text, so a
  // misspelt field has to stop here.
  if (resource === undefined || slot === undefined) throw new Error(`There is no field ${field}`)
  const path = BindingParameterPath.trusted(field)
  const current = resource.declaredBindings.getPreferredByParameterName(field)
  const choices = propertyChoices({ path, type: slot.type, fillsModelRow: true }, { resource, bound })
  const outcome = resolveBindingKindSwitch({ newKind, path, current, slot, choices })
  // `unset` and `choose` carry no value and are compared by their names.
  if (outcome.kind !== 'set') return outcome.kind
  const { value } = outcome
  // The terminal is the end of the path, so a property reached through `kind` is reported by its
  // own id and not by that of the reference.
  return value.kind === 'domainProperty' ? value.source.terminal.propertyId : 'value' in value && value.value
}

test.each<[string, SwitchableKind, unknown]>([
  // The property of that name is two steps away, and the only one of its type.
  ['stackingLimit', 'domainProperty', 'prop_stackingLimit'],
  // The property of that name is a text.
  ['sortValue', 'domainProperty', 'choose'],
  ['allowMultipleStacks', 'domainProperty', 'prop_open'],
  ['stackingLimit', 'static', 5],
  ['sortValue', 'static', 'unset'],
  ['allowMultipleStacks', 'static', false],
])('%s from %s', (field, kind, expected) => {
  expect(switched(field, kind)).toBe(expected)
})
