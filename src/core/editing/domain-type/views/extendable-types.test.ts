/*
 * Builds a small project of four packages and checks which types of other packages one of them may
 * still extend.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { extendableTypes } from './extendable-types.ts'

test('a package can extend each type within its reach once, unless it shows the type already', () => {
  const project = buildProject({
    base: { types: { Item: {}, Role: {}, Skill: {} } },
    event: { on: ['base'], types: { Prize: {} }, overlays: { Item: { of: 'base.Item' } } },
    season: { on: ['event'], types: { Own: {} }, overlays: { Role: { of: 'base.Role' } } },
    other: { types: { Far: {} } },
  })
  const { pkg } = requirePackage(project, PackageId.trusted('season'))
  const names = extendableTypes(project, pkg).map((source) => `${source.pkg.id}.${source.domainType.name}`)
  // Item counts once, under base, despite the overlay in event; Role is overlaid by season itself,
  // and no dependency leads to other with Far.
  expect(names.sort()).toEqual(['base.Item', 'base.Skill', 'event.Prize'])
})
