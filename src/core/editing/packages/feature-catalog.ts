/*
 * Turns the catalog document from the host into an index of features and answers questions about
 * it. Reading goes from the reply to JSON, then record by record into features, and ends with a
 * check of the dependencies between them; the first fault refuses the whole document. The queries
 * walk `dependsOn` through the finished index. Values from the document are taken as unknown and
 * checked before they get a type.
 */
import type { FeatureCatalogReply } from '#core/contract/package-channels.ts'
import { varnRequirement } from '#core/model/package-sources/version-requirement.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { parseJson } from '#core/values/json/parse-json.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { InstallCandidate } from './feature-install-plan.ts'
import {
  type FeatureDependencyFailure,
  type FeatureInstallSource,
  featureDependencyFailure,
  type InstallSourceFailure,
  type RecordedLocation,
  readInstallSource,
} from './feature-sources.ts'

/** By language, as "en". */
export type TextsByLanguage = Readonly<Record<string, string>>

/** A ready-made part of a game that can be added to a project. */
export type Feature = InstallCandidate & {
  /** What it is for, such as "core"; features are listed by it. */
  readonly role: string
  readonly label: TextsByLanguage
  readonly description: TextsByLanguage
  readonly installSource: FeatureInstallSource
  /** The least release of this application that it works with. */
  readonly requiredVarn?: string
}

/**
 * The key is the id of the feature, which is also the id that other features name in `dependsOn`.
 */
export type FeatureIndex = ReadonlyMap<PackageId, Feature>

export type FeatureCatalog = {
  readonly features: FeatureIndex
  /** Changes with the document. */
  readonly revision: string
}

export type FeatureCatalogFailure =
  /** The host could not be asked. */
  | { readonly kind: 'requestFailed' }
  | { readonly kind: 'notRead'; readonly message: string }
  | { readonly kind: 'invalidJson' | 'invalidDocument' }
  /** `position` counts from 1. */
  | { readonly kind: 'invalidFeature'; readonly position: number }
  | { readonly kind: 'duplicateFeature'; readonly featureId: PackageId }
  | InstallSourceFailure
  | FeatureDependencyFailure

export const FeatureCatalog = {
  read(reply: FeatureCatalogReply): Result<FeatureCatalog, FeatureCatalogFailure> {
    // A refusal by the host keeps its message, so it can be told apart from a document that
    // arrived and is faulty.
    if (reply.kind === 'failure') return Result.failure({ kind: 'notRead', message: reply.error.message })
    const document = parseJson(reply.document)
    return document === undefined
      ? Result.failure({ kind: 'invalidJson' })
      : FeatureCatalog.parseDocument(document, reply.revision)
  },

  parseDocument(document: unknown, revision: string): Result<FeatureCatalog, FeatureCatalogFailure> {
    // Only the list of features is required; other keys of the document are ignored.
    if (!isPlainObject(document) || !Array.isArray(document.features)) {
      return Result.failure({ kind: 'invalidDocument' })
    }
    const features = new Map<PackageId, Feature>()
    for (const [index, record] of document.features.entries()) {
      // The position is told because a faulty record may have no usable id. The index starts at 0,
      // so the first record is 1.
      const feature = readFeature(record, index + 1)
      if (feature.kind === 'failure') return feature
      const { id: featureId } = feature.value
      // Without this check a later record would silently take the place of the earlier one in the
      // map.
      if (features.has(featureId)) return Result.failure({ kind: 'duplicateFeature', featureId })
      features.set(featureId, feature.value)
    }
    // Has to wait until all records are read, since a feature may depend on one that stands
    // further down.
    const failure = featureDependencyFailure([...features.values()])
    return failure === undefined ? Result.success({ features, revision }) : Result.failure(failure)
  },

  // Roles come in the order of their first appearance, and features within a role in the order of
  // the document.
  groupByRole: ({ features }: FeatureCatalog): ReadonlyMap<string, readonly Feature[]> =>
    Map.groupBy(features.values(), ({ role }) => role),

  /** The features that are installed with a feature, in the order in which they are found. */
  resolveDependencyClosure(features: FeatureIndex, featureId: PackageId): readonly PackageId[] {
    // With `guild` needing `shop` and `chat`, and `shop` needing `chat`, the set grows from guild
    // to guild, shop, chat. The second `chat` adds nothing, so circles end as well.
    const reached = new Set([featureId])
    // The loop also visits what it adds.
    for (const id of reached) {
      // An id that the index lacks stays in the result but leads no further.
      for (const dependency of features.get(id)?.dependsOn ?? []) reached.add(dependency)
    }
    // A set keeps the order of insertion, so the feature asked about is first and is cut off.
    return [...reached].slice(1)
  },

  /** The release that a feature and its dependencies need, when the given one is older. */
  varnShortfall: (features: FeatureIndex, featureId: PackageId, version: string): string | undefined =>
    [featureId, ...FeatureCatalog.resolveDependencyClosure(features, featureId)]
      .flatMap((id) => features.get(id)?.requiredVarn ?? [])
      .map((minimum) => varnRequirement.unmetBy(varnRequirement.text({ minimum }), version))
      .reduce(varnRequirement.stricter, undefined)?.minimum,
}

function readFeature(record: unknown, position: number): Result<Feature, FeatureCatalogFailure> {
  // One failure for all faults in the form of a record. It also stands in for the dependencies
  // when `dependsOn` is no list.
  const invalid = Result.failure({ kind: 'invalidFeature', position } as const)
  if (!isPlainObject(record)) return invalid
  // The default covers a `dependsOn` that is left out; null is not replaced and makes the record
  // invalid.
  const { role, label, description, dependsOn = [], requiredVarn, install, location } = record
  const id = PackageId.create(record.id)
  const dependencies = Array.isArray(dependsOn) ? Result.traverse(dependsOn, PackageId.create) : invalid
  if (id.kind === 'failure' || dependencies.kind === 'failure') return invalid
  if (typeof role !== 'string' || !isTextsByLanguage(label) || !isTextsByLanguage(description)) return invalid
  if (requiredVarn !== undefined && !isRelease(requiredVarn)) return invalid
  if (location !== undefined && !isRecordedLocation(location)) return invalid
  // Comes last because its failures name the feature by id, which has to be valid by then.
  const installSource = readInstallSource({ featureId: id.value, install, recorded: location })
  return Result.map(installSource, (source) => ({
    id: id.value,
    role,
    label,
    description,
    dependsOn: dependencies.value,
    installSource: source,
    ...(requiredVarn !== undefined && { requiredVarn }),
  }))
}

const isTextsByLanguage = (value: unknown): value is TextsByLanguage =>
  isPlainObject(value) && Object.values(value).every((text) => typeof text === 'string')

/**
 * Tested by writing the release as a minimum requirement and parsing that, the same form in which
 * `varnShortfall` uses it later.
 */
const isRelease = (value: unknown): value is string =>
  typeof value === 'string' && varnRequirement.parse(varnRequirement.text({ minimum: value })).kind === 'success'

/**
 * All four texts must be there and not empty; more keys do no harm.
 */
const isRecordedLocation = (value: unknown): value is RecordedLocation =>
  isPlainObject(value) &&
  [value.owner, value.repo, value.ref, value.commitSha].every((text) => typeof text === 'string' && text !== '')
