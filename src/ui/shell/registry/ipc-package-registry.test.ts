import { beforeEach, expect, test } from 'vitest'
import { changeRemotePackage } from '#core/editing/packages/remote-change.ts'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { createTranslator } from '#core/messages/translator.ts'
import { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { createScriptedWindowHost } from '#fixtures/scripted-window-host.ts'
import {
  committableOutcome,
  mapDiagnosticInstallResult,
  mapUpdateDependencyResult,
} from './dependency-change-result.ts'
import { createIpcPackageRegistry } from './ipc-package-registry.ts'
import { packageLoadThrew } from './package-load-threw.ts'
import { operationRefusal, readFetchReply } from './registry-reply.ts'

const host = createScriptedWindowHost()
globalThis.varnHost = host.varnHost

const registry = createIpcPackageRegistry()
const shop = PackageId.trusted('shop')
const source = { kind: 'npm', packageName: 'shop' } as const
const versionInfo = { resolutionId: 'r1', version: '1.0.0' }
const resolved = { kind: 'success', versionInfo } as const
const lockEntry = {
  sourceKind: 'npm',
  packageId: shop,
  version: '1.0.0',
  integrity: 'sha512-x',
  packageName: 'shop',
  tarballUrl: 'https://registry.example/shop.tgz',
} as const satisfies ProjectLockEntry
const CANCELLED = Result.failure({ kind: 'cancelled' })

beforeEach(() => host.answer({ registryResolveVersion: resolved, registryCancelOperation: true }))

test('a package is installed in one operation, with its pin', async () => {
  const [fetched] = buildProject({ shop: { from: 'npm' } }).packages.toArray()
  host.answer({
    registryFetchPackage: {
      kind: 'fetched',
      package: fetched && packageToSnapshotDto(fetched),
      lockEntry: ProjectLockEntry.toSnapshotDto(lockEntry),
      warnings: [],
    },
  })
  const project = buildProject({ game: {} })
  const targetPackageId = PackageId.trusted('game')
  const outcome = await registry.runOperation(async (packages) => {
    const request = { kind: 'add', project, registry: packages, lockEntries: [], targetPackageId, source } as const
    const installed = await changeRemotePackage(request)
    return mapDiagnosticInstallResult(project, [], installed, ({ installedPackageId }) => ({ installedPackageId }))
  })
  const change = committableOutcome(outcome)
  expect(change).toMatchObject({ kind: 'success', value: { installedPackageId: shop, lockEntries: [lockEntry] } })
  const [{ operationId }] = Array.from(host.requestsOf('registryResolveVersion'), (payload) => Object(payload))
  expect(host.requestsOf('registryResolveVersion')).toEqual([{ source, operationId }])
  expect(host.requestsOf('registryFetchPackage')).toEqual([{ resolutionId: 'r1', keepPinned: [] }])
})

test('what is wrong with the files of a fetched package is told once, in the language of the user', async () => {
  const params = { path: 'package.json' }
  const localization = { messageKey: 'validation:adapters.project.load.fileDamaged', params } as const
  const errors = [{ message: 'package.json is no JSON', localization }, { message: 'EIO' }] as const
  host.answer({ registryFetchPackage: { kind: 'failed', errors, warnings: [] } })
  const outcome = await registry.runOperation(async (packages) => {
    const project = buildProject({ game: {} })
    const targetPackageId = PackageId.trusted('game')
    const request = { kind: 'add', project, registry: packages, lockEntries: [], targetPackageId, source } as const
    return mapDiagnosticInstallResult(project, [], await changeRemotePackage(request), () => ({}))
  })
  const refused = committableOutcome(outcome)
  const error = refused?.kind === 'failure' ? refused.error : expect.unreachable()
  const t = createTranslator('ja')
  expect(errorWordingIn({ translations: t }).errorParts(error).details).toEqual([
    t('validation:adapters.project.load.fileDamaged', params),
    'EIO',
  ])
})

test('a second operation is refused at once, without a question to the host', async () => {
  const running = Promise.withResolvers<string>()
  const first = registry.runOperation(() => running.promise)
  const second = await registry.runOperation(() => expect.unreachable())
  expect(second).toMatchObject({ error: { field: 'registry', code: 'remotePackage.registryBusy' } })
  running.resolve('done')
  expect(await first).toEqual(Result.success('done'))
})

test('a cancelled operation gives nothing, and the next one waits until the host has ended it', async () => {
  const controller = new AbortController()
  const held = host.hold('registryResolveVersion')
  const cancellation = host.hold('registryCancelOperation')
  const steps: string[] = []
  const cancelled = registry.runOperation(async (packages) => {
    const outcome = await packages.resolveVersion(source)
    steps.push(outcome.kind === 'failure' ? outcome.error.kind : 'resolved')
  }, controller.signal)
  await held.payload
  controller.abort()
  const next = registry.runOperation(async () => steps.push('next'))
  held.release(resolved)
  expect(await cancelled).toEqual(CANCELLED)
  expect(committableOutcome(Result.failure({ kind: 'cancelled' }))).toBeNull()
  await cancellation.payload
  expect(steps).toEqual(['cancelled'])
  cancellation.release(true)
  await next
  expect(steps).toEqual(['cancelled', 'next'])
  expect(await registry.runOperation(() => expect.unreachable(), controller.signal)).toEqual(CANCELLED)
})

test('a blank range is not sent, and what the host throws is a failure', async () => {
  host.answer({ registryResolveDeclared: () => Promise.reject({ code: 'IPC_INTERNAL_ERROR', message: 'x' }) })
  const outcome = await registry.runOperation((packages) =>
    packages.resolveDeclared({ packageId: shop, source, versionRange: '  ' }),
  )
  expect(outcome).toMatchObject({ value: { kind: 'failure', error: { code: 'IPC_INTERNAL_ERROR' } } })
  expect(host.requestsOf('registryResolveDeclared')).toEqual([
    { source, packageId: 'shop', operationId: expect.any(String) },
  ])
})

test('refusals and failures of the host carry what their texts name', () => {
  expect(operationRefusal({ kind: 'timeLimit', seconds: 30 })).toMatchObject({
    code: 'remotePackage.registryTimeLimit',
    context: { seconds: '30' },
  })
  const reason = { kind: 'rateLimited' } as const
  const errors = [{ message: 'a', reason }, { message: 'b' }]
  expect(readFetchReply({ kind: 'failed', errors, warnings: [] })).toMatchObject({
    error: { error: ApplicationError.registryError('a; b', { kind: 'rateLimited' }) },
  })
})

test('an update that finds nothing newer gives back the same project and pins', () => {
  const project = buildProject({ game: {} })
  const pins = [lockEntry]
  const result = DiagnosticResult.success({ kind: 'alreadyCurrent', version: '1.0.0' } as const)
  const mapped = mapUpdateDependencyResult(project, pins, result)
  const change = mapped.kind === 'success' ? mapped.value : expect.unreachable()
  expect(change.editedProject).toBe(project)
  expect(change.lockEntries).toBe(pins)
  expect(change.outcome).toEqual({ kind: 'alreadyCurrent', version: '1.0.0' })
})

test.each([
  [{ code: 'IPC_INTERNAL_ERROR', message: 'x', directoryRefusal: 'moved' }, 'directory.localPackage.moved'],
  [new Error('x'), 'packageManagement.load.unexpected'],
])('a package folder that cannot be read: %o', (thrown, key) => {
  expect(packageLoadThrew(thrown)).toMatchObject({
    diagnostics: [{ message: 'x', messageKey: `validation:adapters.${key}` }],
  })
})
