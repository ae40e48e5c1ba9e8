/*
 * Checks how templateBuildRefusal merges the reasons of refused packages into one failure: which
 * code it picks and how its message groups equal reasons. The rows share their packages and
 * reasons and differ in the action transform codes.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { templateBuildRefusal } from './deploy-refusal.ts'

const core = PackageId.trusted('core')
const one = { text: 'one', mendedIn: core }
const two = { text: 'two', mendedIn: core }
const refused = { packageId: core, reasons: [one, two, { text: 'three' }] }
const invalid = {
  packageId: PackageId.trusted('season'),
  reasons: [two, { text: 'three' }],
  actionTransformRefusalCode: 'CLI_ACTION_TRANSFORM_INVALID',
} as const
const incomplete = { ...refused, actionTransformRefusalCode: 'CLI_ACTION_TRANSFORM_INCOMPLETE' } as const

// One package without a code is enough for the general code, and INVALID outranks INCOMPLETE.
test.each([
  ['CLI_TEMPLATE_BUILD_REFUSED', [refused, invalid]],
  ['CLI_ACTION_TRANSFORM_INVALID', [incomplete, invalid]],
  ['CLI_ACTION_TRANSFORM_INCOMPLETE', [incomplete]],
])('%s tells every reason once, with its packages', (code, refusals) => {
  const refusal = templateBuildRefusal(refusals)
  expect(refusal).toMatchObject({ kind: 'operation', code, detail: refusals.map(({ packageId }) => packageId) })
  // With core alone, reason two keeps back no other package, so its suffix is empty.
  const [both, keptBack] = refusals.length === 1 ? ['core', ''] : ['core, season', ' (also keeps back: season)']
  expect(refusal.message).toContain(`no template was written\n  core: one\n  core: two${keptBack}\n  ${both}: three`)
})
