import { expect, test } from 'vitest'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { CompositeIdentityContext } from '#core/rows/identity/references/composite-identity-context.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import type { InstanceCellError } from './cell-causes.ts'
import { collectRefProperties, referenceCellCauses } from './reference-errors.ts'
import { collectDeployWithheldReferences } from './withheld-references.ts'

const DROP = { item: 'ref Item', items: 'ref Item[]' }

/** `event` hides the sword from all that do not know it. */
const withDrops = (drops: NonNullable<ShortPackage['rows']>[string], others: ShortProject = {}) =>
  buildProject({
    base: { types: { Item: {} }, rows: { Item: { sword: {} } } },
    event: { on: ['base'], changes: { 'base.Item': { sword: 'hidden' } } },
    game: { on: ['base'], types: { Drop: { properties: DROP } }, rows: { Drop: drops } },
    ...others,
  })

/** The references of the package's own rows. */
const referenceErrorsOf = (project: Project) => (pkg: Package, type: PackageTypeKey) => {
  const { resolved } = requirePackage(project, type.packageId).requireTypeResolution(pkg, type.domainTypeId)
  const context = CompositeIdentityContext.forPackage(pkg, project, 'deploy')
  const properties = collectRefProperties(resolved.effectiveProperties.ordered, ({ id }) =>
    resolved.properties.requireDeclaringType(id),
  )
  const errors = [...pkg.authoredInstances.getByType(type)].flatMap(({ id: instanceId, rowKey, values }) =>
    properties.flatMap((property): InstanceCellError[] => {
      const { id: propertyId, name: propertyName } = property
      const found = referenceCellCauses({ property, value: values.get(propertyId), context, readByOf: () => 'deploy' })
      return found === undefined ? [] : [{ kind: 'cell', instanceId, rowKey, propertyId, propertyName, ...found }]
    }),
  )
  return { errors }
}

const withheldIn = (project: Project) =>
  collectDeployWithheldReferences({ project, validateForDeploy: referenceErrorsOf(project) })

test('a deployment names references to rows that packages unknown to the referring one hide', () => {
  expect(withheldIn(withDrops({ first: { item: 'sword' }, second: {} }))).toMatchObject([
    {
      referrer: { id: 'game' },
      rowId: 'first',
      rowKey: 'row_first',
      refId: 'sword',
      tier: 'error',
      withheldBy: [{ packageId: 'event', withholds: ['hides'] }],
    },
  ])
})

test('two equal references of one cell are two findings', () => {
  const found = withheldIn(withDrops({ first: { items: ['sword', 'sword'] } }))
  expect(new Set(found.map(({ key }) => key)).size).toBe(2)
})

test('a reference that another package writes over is not the referring one’s any more', () => {
  const sequel = { on: ['game', 'event'], changes: { 'game.Drop': { first: { item: '' } } } }
  expect(withheldIn(withDrops({ first: { item: 'sword' } }, { sequel }))).toEqual([])
})

test('packages are not asked when they know all that hide rows', () => {
  const project = buildProject({
    base: { types: { Item: {} }, rows: { Item: { sword: {} } } },
    event: { on: ['base'], changes: { 'base.Item': { sword: 'hidden' } } },
    game: {
      on: ['base', 'event'],
      types: { Drop: { properties: DROP } },
      rows: { Drop: { first: { item: 'sword' } } },
    },
  })
  const asked: PackageId[] = []
  const validateForDeploy = ({ id }: Package) => {
    asked.push(id)
    return { errors: [] }
  }
  expect(collectDeployWithheldReferences({ project, validateForDeploy })).toEqual([])
  expect(asked).toEqual([])
})
