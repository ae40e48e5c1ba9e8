/*
 * Checks which remedy the warning offers, with and without a package that depends on the former
 * one.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { formerPackageWarnings } from './former-packages.ts'

test.each([
  ['that nobody uses', {}, 'delete goods in the window, or its folder in packages'],
  [
    'on which others build',
    { event: { on: ['goods'] } },
    'delete shop in the window, change the ID of goods to shop there, so that event can follow, and build again',
  ],
])('a package that got another id in its script does not stay beside the new one: one %s', (_, others, remedy) => {
  // Both packages have a type `Item` with the same id, which is what makes `goods` look like the
  // former `shop`; `others` adds the dependent.
  const project = buildProject({ goods: { types: { Item: {} } }, shop: { types: { Item: {} } }, ...others })
  const { pkg } = requirePackage(project, PackageId.trusted('shop'))
  expect(formerPackageWarnings(pkg, project)).toEqual([expect.stringContaining(`takes its place, ${remedy};`)])
})
