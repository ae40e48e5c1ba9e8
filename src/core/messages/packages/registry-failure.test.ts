import { expect, test } from 'vitest'
import type { RegistryFailureReason } from '#core/contract/registry-failure.ts'
import { LANGUAGES } from '#core/messages/language.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { editorRemedy, formatRegistryFailureCause, retryRemedy } from './registry-failure.ts'

const commit = { repository: 'studio/shop', commitSha: 'c1' }

const REASONS: {
  readonly [Kind in RegistryFailureReason['kind']]: Extract<RegistryFailureReason, { readonly kind: Kind }>
} = {
  cancelled: { kind: 'cancelled' },
  commitVersionOutsideRange: { kind: 'commitVersionOutsideRange', ...commit, version: '1.0.0', range: '^2.0.0' },
  httpStatus: { kind: 'httpStatus', status: 404 },
  invalidInput: { kind: 'invalidInput', field: 'owner', value: 'a b' },
  noPackageJson: { kind: 'noPackageJson', ...commit, commitOrigin: 'named', path: 'base/package.json' },
  noVersionSatisfies: {
    kind: 'noVersionSatisfies',
    registry: 'npm',
    name: 'shop',
    range: '^2.0.0',
    publishedCount: 3,
    latestVersion: '1.0.0',
  },
  packageIdNotInRepository: { kind: 'packageIdNotInRepository', ...commit, packageId: 'shop' },
  packageNotFound: { kind: 'packageNotFound', registry: 'github', name: 'studio/shop' },
  rateLimited: { kind: 'rateLimited', resetAt: '2026-11-20T10:32:00Z' },
  registryNotSet: { kind: 'registryNotSet', setting: 'registry', settingsFile: '/s.json', variable: 'VARN_REGISTRY' },
  timedOut: { kind: 'timedOut' },
  unreachable: { kind: 'unreachable' },
  upstreamInvalid: { kind: 'upstreamInvalid' },
  varnVersionUnsupported: { kind: 'varnVersionUnsupported', ...commit, required: '2027.1.0', running: '2026.11.20' },
}

test.each(LANGUAGES)('every failure of a package source has cause and remedy in %s', async (language) => {
  const t = await strictTranslator(language)
  for (const reason of Object.values(REASONS)) {
    expect(formatRegistryFailureCause(t, reason)).not.toBe('')
    expect(editorRemedy(t, reason)).not.toBe('')
  }
})

const t = await strictTranslator('en')

test.each([
  [{ kind: 'httpStatus', status: 404 }, /is public/],
  [{ kind: 'httpStatus', status: 503 }, /in a while/],
  [{ kind: 'rateLimited', resetAt: 'soon' }, /in a while/],
  [REASONS.rateLimited, /after .*2026/],
] as const)('%j is tried again when that can help', (reason, remedy) => {
  expect(retryRemedy(t, reason)).toMatch(remedy)
})

test('a package without any version is told from one without a fitting version', () => {
  const reason = REASONS.noVersionSatisfies
  expect(formatRegistryFailureCause(t, reason)).toContain('The newest one is 1.0.0.')
  expect(formatRegistryFailureCause(t, { ...reason, publishedCount: 0 })).toBe('No version of shop is published.')
})
