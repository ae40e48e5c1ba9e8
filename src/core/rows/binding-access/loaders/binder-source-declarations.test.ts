/*
 * Checks which declarations feed a type, across a diamond of packages and for an overlay whose
 * source is gone. Results are compared as short strings of package id and type name.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { DomainTypeName } from '#core/values/names/names.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import {
  type BinderSourceDeclaration,
  binderSourceDeclarations,
  closureBinderSourceDeclarations,
} from './binder-source-declarations.ts'

/**
 * `event` and `season` both overlay the `Item` of `core`, and `game` builds on the event one.
 * `core Item` can thus be reached by several ways, which puts the removal of duplicates to the
 * test. `Lost` points to a type that does not exist.
 */
const project = buildProject({
  core: { types: { Item: {} } },
  event: { on: ['core'], overlays: { EventItem: { of: 'core.Item' } } },
  season: { on: ['core'], overlays: { SeasonItem: { of: 'core.Item' } } },
  game: { on: ['event', 'season'], overlays: { Item: { of: 'event.EventItem' }, Lost: { of: 'core.Gone' } } },
})

const describe = (sources: readonly BinderSourceDeclaration[]) =>
  sources.map(({ pkg, typeNameInOwner }) => `${pkg.id} ${typeNameInOwner}`)

const sourcesOf = (packageId: string, typeId: string) =>
  describe(
    closureBinderSourceDeclarations(
      requirePackage(project, PackageId.trusted(packageId)),
      DomainTypeId.trusted(typeId),
    ),
  )

test('a type is fed by all its declarations that the package reaches, each once', () => {
  expect(sourcesOf('core', 'dt_Item')).toEqual(['core Item'])
  expect(sourcesOf('event', 'dt_EventItem')).toEqual(['event EventItem', 'core Item'])
  // Only the own declaration has a fixed place. The others are sorted before the comparison, so
  // their order is left open.
  const [own, ...others] = sourcesOf('game', 'dt_Item')
  expect(own).toBe('game Item')
  expect(others.sort()).toEqual(['core Item', 'event EventItem', 'season SeasonItem'])
})

test('an overlay without its source feeds the type itself, and is reported', () => {
  expect(sourcesOf('game', 'dt_Lost')).toEqual(['game Lost'])
  const { pkg } = requirePackage(project, PackageId.trusted('game'))
  // Built by hand because the closure function returns the sources without the issues.
  // `sourceOperable: false` alone leads to the issue; the lineage is not looked at then.
  const lost = {
    pkg,
    typeId: DomainTypeId.trusted('dt_Lost'),
    typeName: DomainTypeName.trusted('Lost'),
    isOverlay: true,
    sourceOperable: false,
    lineage: [],
  }
  const { sources, issues } = binderSourceDeclarations([lost], project)
  expect(describe(sources)).toEqual(['game Lost'])
  expect(issues).toEqual([{ contributor: lost, issue: { kind: 'sourceUnresolved' } }])
})
