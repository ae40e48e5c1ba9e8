/*
 * Renames ids in one restored package and compares the outcome either as snapshot text or by
 * object identity. The text shows that a rename reaches nested places, and identity shows which
 * parts were left untouched.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { STORED_PACKAGE } from '#fixtures/stored-package.ts'
import { renamePackageId } from './package-rename.ts'
import { packageToSnapshotDto, restorePackage } from './package-snapshot.ts'

const pkg = Result.unwrap(restorePackage(STORED_PACKAGE))
const event = PackageId.trusted('event')
const base = PackageId.trusted('base')
const core = PackageId.trusted('core')

/**
 * The snapshot has a fixed key order, so two equal packages give equal strings.
 */
const textOf = (renamed: typeof pkg) => JSON.stringify(packageToSnapshotDto(renamed))

test('a new package id reaches every place, and the way back gives the stored package', () => {
  const renamed = Result.unwrap(renamePackageId(pkg, base, core))
  // The quotes limit the replacement to whole JSON strings; a longer text that merely contains the
  // id stays as it is.
  expect(textOf(renamed)).toBe(textOf(pkg).replaceAll('"base"', '"core"'))
  expect(textOf(Result.unwrap(renamePackageId(renamed, core, base)))).toBe(textOf(pkg))
})

test('the package itself gets its new id, and keeps all that does not name it', () => {
  const renamed = Result.unwrap(renamePackageId(pkg, event, core))
  expect(renamed.id).toBe('core')
  // Identity matters here: a collection without the old id must come back as the same object, not
  // as an equal copy.
  expect(renamed.masterDataResources).toBe(pkg.masterDataResources)
  expect(renamed.domainTypes).toBe(pkg.domainTypes)
})

test('a package that does not name the old id stays the same object', () => {
  expect(renamePackageId(pkg, core, event)).toEqual(Result.success(pkg))
  expect(Result.unwrap(renamePackageId(pkg, core, event))).toBe(pkg)
})

test('two dependencies cannot get one id', () => {
  // The stored package already depends on "shop", so "base" would become a second entry with that
  // key.
  expect(renamePackageId(pkg, base, PackageId.trusted('shop'))).toEqual(
    Result.failure({ kind: 'duplicate', entity: 'DependencyPackageId', value: 'shop' }),
  )
})
