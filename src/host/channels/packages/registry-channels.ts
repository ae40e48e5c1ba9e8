/*
 * Connects the registry channels to one shared set of remote operations. Each request carries an
 * operation id that goes along with its context, and cancelling passes the same pair, so a window
 * can stop what it started.
 */
import { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { Result } from '#core/values/result.ts'
import type { ChannelRegistry } from '#host/channels/channel-registry.ts'
import type { RemotePackageOperations } from '#host/packages/remote-package-operations.ts'

/** The channels through which a window installs and updates remote packages. */
export function registerRegistryChannels(channels: ChannelRegistry, operations: RemotePackageOperations): void {
  channels.register('registryResolveVersion', ({ operationId, source, range }, context) =>
    operations.resolve(operationId, context, ({ resolve }, signal) => resolve({ source, range }, signal)),
  )
  // Differs from the plain resolve by passing the package id that the declaration names.
  channels.register('registryResolveDeclared', ({ operationId, source, packageId, range }, context) =>
    operations.resolve(operationId, context, ({ resolve }, signal) => resolve({ source, packageId, range }, signal)),
  )
  // Needs neither the remote handlers nor the signal: it only restores the entry. Whatever is
  // wrong with it, the page gets one fixed message.
  channels.register('registryResolveLocked', ({ operationId, lockEntry }, context) =>
    operations.resolve(operationId, context, async () =>
      Result.mapError(ProjectLockEntry.restore(lockEntry), () => ({ message: 'Invalid lock entry' })),
    ),
  )
  channels.register('registryFetchPackage', (request, context) =>
    operations.fetchRemotePackageThroughMain(request, context),
  )
  channels.register('registryCancelOperation', ({ operationId }, context) => operations.cancel(operationId, context))
}
