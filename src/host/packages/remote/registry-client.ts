import { valid } from 'semver'
import { z } from 'zod'
import type { RegistryFailure } from '#core/contract/registry-failure.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import { type Failure, Result } from '#core/values/result.ts'
import { ARCHIVE_LIMITS, archiveResult, extractArchiveBytes, validateArchiveEntry } from './archive.ts'
import { integrityOf } from './integrity.ts'
import {
  ARCHIVE_TIMEOUT_MS,
  invalidInput,
  readJson,
  registryFailure,
  requestUpstream,
  type Transport,
  upstreamGet,
} from './upstream-request.ts'
import { invalidRange, newestSatisfying, statedRange } from './version-range.ts'

type RegistryAccess = {
  /** An origin. */
  readonly host: string
  readonly transport: Transport
}

type RegistryVersionInfo = {
  readonly packageName: string
  readonly version: string
  readonly integrity: string
  readonly tarballUrl: string
}

type PresentRegistryClient = ReturnType<typeof createPackageRegistryClient>

export type PackageRegistryClient = Omit<PresentRegistryClient, 'tarballUrlOf'> & {
  /** Undefined while no registry is set. */
  tarballUrlOf(packageName: string, version: string): string | undefined
}

/** Stands in for a registry whose address is not known. */
export function createRefusingRegistryClient(failure: Failure<RegistryFailure>): PackageRegistryClient {
  const refuse = async () => failure
  return { tarballUrlOf: () => undefined, resolveVersion: refuse, fetchPackageInto: refuse }
}

/** A much released package has a document of some megabytes. */
const DOCUMENT_BYTES = 32 * 1024 * 1024
/** The short form of the document, which registries give only to those who ask for it. */
const SHORT_DOCUMENT = 'application/vnd.npm.install-v1+json; q=1.0, application/json; q=0.8, */*'

const packageDocument = z.looseObject({
  versions: z.record(z.string(), z.unknown()).default({}),
  'dist-tags': z.looseObject({ latest: z.string().optional() }).default({}),
})
const release = z.looseObject({ dist: z.looseObject({ integrity: z.string().min(1), tarball: z.string() }) })

/** Packages of an npm-style registry. */
export function createPackageRegistryClient({ host, transport }: RegistryAccess) {
  /** Where the registry keeps a release; a pin that names another place is not followed. */
  const tarballUrlOf = (packageName: string, version: string): string =>
    new URL(`/${packageName}/-/${packageName.replace(/^.*\//, '')}-${version}.tgz`, host).href

  /** The highest version in the range; without one the version that its publisher recommends. */
  async function resolveVersion(
    packageName: string,
    range: string | undefined,
    signal: AbortSignal,
  ): Promise<Result<RegistryVersionInfo, RegistryFailure>> {
    const source = PackageSource.npm(packageName)
    if (source.kind === 'failure') {
      return invalidInput('packageName', packageName, `Invalid package name: ${packageName}`)
    }
    const refusal = range === undefined ? undefined : invalidRange(range)
    if (refusal !== undefined) return refusal
    const { packageName: name } = source.value
    const url = new URL(`/${name.replace('/', '%2F')}`, host)
    const answer = await requestUpstream(transport, {
      label: 'Package registry request',
      subject: { registry: 'npm', name },
      request: upstreamGet({ url, accept: SHORT_DOCUMENT, maxBytes: DOCUMENT_BYTES, signal }),
      read: (answer) => packageDocument.parse(readJson(answer)),
      describeReadError: () => `The package registry gave no list of versions of ${name}`,
    })
    if (answer.kind === 'failure') return answer
    const { versions, 'dist-tags': tags } = answer.value
    const stated = statedRange(range)
    const published = {
      registry: 'npm',
      name,
      versions: Object.keys(versions).filter((version) => valid(version) !== null),
      description: `version of ${name}`,
    } as const
    const chosen =
      stated === undefined && tags.latest !== undefined
        ? Result.success(tags.latest)
        : newestSatisfying(published, stated ?? '*')
    return Result.flatMap(chosen, (version) => versionInfoOf(name, version, versions[version]))
  }

  function versionInfoOf(
    packageName: string,
    version: string,
    published: unknown,
  ): Result<RegistryVersionInfo, RegistryFailure> {
    const { data } = release.safeParse(published)
    const tarballUrl = tarballUrlOf(packageName, version)
    if (data?.dist.tarball === tarballUrl) {
      return Result.success({ packageName, version, integrity: data.dist.integrity, tarballUrl })
    }
    const problem = data === undefined ? 'has no digest' : 'does not lie where the registry keeps its packages'
    return registryFailure(`${packageName}@${version} ${problem}`, { kind: 'upstreamInvalid' })
  }

  /** Gives the digest, which the archive matches. */
  async function fetchPackageInto(
    { packageName: name, version, integrity: expected }: RegistryVersionInfo,
    destination: string,
    signal: AbortSignal,
  ): Promise<Result<string, RegistryFailure>> {
    const { maxCompressedBytes: maxBytes, maxDepth } = ARCHIVE_LIMITS
    const archive = await requestUpstream(transport, {
      label: 'Package registry download',
      subject: { registry: 'npm', name },
      request: upstreamGet({
        url: new URL(tarballUrlOf(name, version)),
        accept: '*/*',
        maxBytes,
        timeoutMs: ARCHIVE_TIMEOUT_MS,
        signal,
      }),
      read: ({ body }) => body,
      describeTransportError: (error) => `${name}@${version} could not be downloaded: ${error}`,
    })
    if (archive.kind === 'failure') return archive
    const integrity = integrityOf(archive.value, expected)
    if (integrity.kind === 'failure') return integrity
    const extraction = extractArchiveBytes(archive.value, destination, signal, (entry) =>
      validateArchiveEntry(entry, () => {}, maxDepth),
    )
    const extracted = await archiveResult('Package archive extraction failed', signal, extraction)
    return extracted.kind === 'failure' ? extracted : integrity
  }

  return { tarballUrlOf, resolveVersion, fetchPackageInto }
}
