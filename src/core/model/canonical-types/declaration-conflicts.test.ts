/*
 * Checks what the separate packages of a project are told about conflicts between their
 * declarations of one type. The projects share the type Item in base, and the packages a and b, in
 * one test also c, overlay it. A question is put to the packages in turn and the answers are
 * compared by package id, which shows who is told of a conflict and who is not.
 */
import { expect, test } from 'vitest'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import type { ShortOverlay } from '#fixtures/short-form/types.ts'
import { getProjectCanonicalContext } from './canonical-context.ts'
import {
  contestedCompositeKeyClaim,
  detectInvalidOverlayTypes,
  introducedModeConflictForDeclaration,
  sourcesForType,
} from './declaration-conflicts.ts'

const ITEM = DomainTypeId.trusted('dt_Item')

const base: ShortPackage = { types: { Item: { properties: { x: 'string', y: 'string' } } } }

/**
 * The given members are spread last, so they add to the overlay of base.Item or replace parts of
 * it.
 */
const overlay = (members: Partial<ShortOverlay>): ShortPackage => ({
  on: ['base'],
  overlays: { Item: { of: 'base.Item', ...members } },
})

const askEach = <T>(project: Project, ask: (pkg: Package) => T): Readonly<Record<string, T>> =>
  Object.fromEntries(Array.from(project, (pkg) => [pkg.id, ask(pkg)]))

test('each claimant of a contested key is told all of them', () => {
  const project = buildProject({ base, a: overlay({ key: ['x'] }), b: overlay({ key: ['y'] }), c: overlay({}) })
  const claims = askEach(project, (pkg) => contestedCompositeKeyClaim(project, pkg, ITEM))
  // Two claimants are expected exactly, because toMatchObject compares the length of arrays. The
  // overlay c states no key and is therefore no claimant, though it belongs to the same type.
  expect(claims).toMatchObject({ a: { claimants: [{ id: 'a' }, { id: 'b' }] }, base: undefined, c: undefined })
  // The identical object is required here, not an equal one.
  expect(claims.b?.source).toBe(claims.a?.source)
  const type = { packageId: PackageId.trusted('c'), domainTypeId: ITEM }
  // Asked for the type as a whole, even the package without a claim gets the source.
  expect(sourcesForType(getProjectCanonicalContext(project), project, type)).toEqual({ key: claims.a?.source })
})

test('only the declaration that gives a single entry a key introduces the conflict', () => {
  const project = buildProject({ base, a: overlay({ singleEntry: true, key: ['x'] }), b: overlay({}) })
  expect(askEach(project, (pkg) => introducedModeConflictForDeclaration(project, pkg, ITEM)?.kind)).toEqual({
    base: undefined,
    a: 'introduced',
    b: undefined,
  })
})

test('an overlay is orphaned without its dependency, and unresolved when the type is gone', () => {
  // In a, the empty list stands after the spread and so replaces the dependency on base that the
  // helper sets.
  const project = buildProject({
    base,
    a: { ...overlay({}), on: [] },
    b: { on: ['base'], overlays: { Gone: { of: 'base.Gone' }, Item: { of: 'base.Item' } } },
  })
  // The valid overlay of Item in b has no entry; a package without faults gives an empty object.
  expect(askEach(project, (pkg) => Object.fromEntries(detectInvalidOverlayTypes(pkg, project)))).toEqual({
    base: {},
    a: { dt_Item: 'orphaned' },
    b: { dt_Gone: 'unresolved' },
  })
})
