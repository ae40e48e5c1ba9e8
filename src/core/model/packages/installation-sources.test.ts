/*
 * Checks where a package and its dependencies come from once the project's sources are laid over
 * them. Both tests use the same built package, which depends on base and shop, and compare the
 * result either by content or by identity.
 */
import { expect, test } from 'vitest'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildPackages } from '#fixtures/project-builder.ts'
import { resolveInstallationSources } from './installation-sources.ts'

const [, event] = buildPackages({ base: {}, event: { on: ['base', 'shop'] } })
if (event === undefined) throw new Error('two packages were built')

const base = PackageId.trusted('base')

test('an installed package and its dependencies come from where the project has them', () => {
  const folder = { kind: 'localFile', path: '/packages' } as const
  const installed = resolveInstallationSources(event, new Map([[base, folder]]), PackageSource.bundled())
  expect(installed.source).toEqual({ kind: 'bundled' })
  // Only base is in the map, so shop falls back to the source it was built with.
  expect(installed.dependencies.toArray()).toEqual([
    { packageId: 'base', source: folder },
    { packageId: 'shop', source: { kind: 'project' } },
  ])
})

test('a package that names its sources already stays the same object', () => {
  expect(resolveInstallationSources(event, new Map([[base, { kind: 'project' }]]))).toBe(event)
  // The source passed here is a separate object with equal content, so sameness is judged by
  // value.
  expect(resolveInstallationSources(event, new Map(), { kind: 'project' })).toBe(event)
})
