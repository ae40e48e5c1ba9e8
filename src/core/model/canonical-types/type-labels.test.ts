import { expect, test } from 'vitest'
import type { DomainPropertyType } from '#core/model/domain-types/properties/property-tree.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { projectCanonicalTypeLabel, propertyTypeExpression } from './type-labels.ts'

const renamed = { Item: { name: 'Ware' } }
const project = buildProject({
  base: { types: { Item: {}, Note: {} } },
  other: { types: { ...renamed, Note: {} } },
})

const idOf = (name: string) => DomainTypeId.trusted(`dt_${name}`)

test.each([
  ['Note', { kind: 'resolved', name: 'Note' }],
  ['Item', { kind: 'ambiguous', definerPackages: [{ packageId: 'base' }, { packageId: 'other' }] }],
  ['Gone', { kind: 'unresolved', typeId: 'dt_Gone' }],
])('the whole project calls the type %s by its one name', (name, label) => {
  expect(projectCanonicalTypeLabel(project, idOf(name))).toMatchObject(label)
})

test.each<[string, DomainPropertyType, object]>([
  ['a plain type', PropertyType.enum(['gold']), { kind: 'text', text: 'enum(gold)' }],
  [
    'a list of references',
    { kind: 'list', elementType: { kind: 'ref', targetTypeId: idOf('Item') } },
    {
      kind: 'list',
      elementType: { kind: 'typeReference', wrapper: 'ref', target: { kind: 'resolved', name: 'Item' } },
    },
  ],
  ['an inline value without a type', { kind: 'inline' }, { kind: 'typeReference', wrapper: 'inline' }],
])('messages word %s', (_, type, expression) => {
  const pkg = project.getPackage(PackageId.trusted('base'))
  expect(pkg && propertyTypeExpression(type, { pkg, project })).toEqual(expression)
})
