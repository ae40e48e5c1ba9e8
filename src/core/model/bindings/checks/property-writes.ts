import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import type {
  DomainTypeId,
  MasterDataResourceId,
  PackageId,
  UserDataResourceId,
} from '#core/values/names/identifiers.ts'

type MasterDataWriter = {
  readonly resourceKind: 'masterData'
  readonly packageId: PackageId
  readonly resourceId: MasterDataResourceId
  readonly parameterName: string
}

/** The property holds an asset that is delivered with the game. */
type AssetDeliveryWriter = {
  readonly resourceKind: 'assetDelivery'
  readonly packageId: PackageId
  readonly domainTypeId: DomainTypeId
  readonly domainTypeName: string
}

/** A binding or projection by which data of a player is read back into a property. */
export type UserDataWriter = {
  readonly resourceKind: 'userData'
  readonly packageId: PackageId
  readonly resourceId: UserDataResourceId
  readonly propertyName: string
} & (
  | { readonly kind: 'existence' }
  | { readonly kind: 'zuqRef'; readonly parameterName: string; readonly keyName: string }
  | {
      readonly kind:
        | 'domainProperty'
        | 'domainProperties'
        | 'keyProjection'
        | 'arrayMembership'
        | 'elementProjection'
        | 'transformDecode'
        | 'modelArrayDecode'
      readonly parameterName: string
    }
)

export type PropertyWriter = MasterDataWriter | AssetDeliveryWriter | UserDataWriter

export type PropertyWrite = {
  /** Names the written property of the written row. */
  readonly targetKey: string
  readonly origin: PropertyWriter
}

export const PropertyWrite = {
  key: ({ targetKey, origin }: PropertyWrite): string =>
    JSON.stringify([targetKey, origin.resourceKind, origin.packageId, ...identityOf(origin)]),
}

/** The writers of each property that player data is written into, by target key; those of player data first. */
export function groupUserWrites(writes: Iterable<PropertyWrite>): ReadonlyMap<string, readonly PropertyWriter[]> {
  const seen = new Set<string>()
  const distinct = Array.from(writes).filter((write) => {
    const key = PropertyWrite.key(write)
    return !seen.has(key) && seen.add(key)
  })
  const byTarget = (isUserData: boolean) =>
    Map.groupBy(
      distinct.filter(({ origin }) => (origin.resourceKind === 'userData') === isUserData),
      ({ targetKey }) => targetKey,
    )
  const others = byTarget(false)
  return new Map(
    Array.from(byTarget(true), ([targetKey, userWrites]) => [
      targetKey,
      [...userWrites, ...(others.get(targetKey) ?? [])].map(({ origin }) => origin),
    ]),
  )
}

/** Two writers that must not share a property. */
export type PropertyWriterConflict = { readonly writer: UserDataWriter; readonly other: PropertyWriter }

/**
 * Whether a writer reads a stored value back. Several of these may share a property, because they mirror what was
 * sent; the generator warns where one overwrites the other. The rest derive a flag, which another value would falsify.
 */
const READS_VALUE_BACK: Readonly<Record<UserDataWriter['kind'], boolean>> = {
  domainProperty: true,
  domainProperties: true,
  keyProjection: true,
  elementProjection: true,
  transformDecode: true,
  modelArrayDecode: true,
  zuqRef: true,
  arrayMembership: false,
  existence: false,
}

export const PropertyWriterConflict = {
  among: (writes: Iterable<PropertyWrite>): readonly PropertyWriterConflict[] =>
    [...groupUserWrites(writes).values()].flatMap((group) => {
      const userWriters = group.filter((writer) => writer.resourceKind === 'userData')
      const others = group.filter((writer) => writer.resourceKind !== 'userData')
      const flags = userWriters.filter(({ kind }) => !READS_VALUE_BACK[kind])
      const values = userWriters.filter(({ kind }) => READS_VALUE_BACK[kind])
      return [
        ...[...flags, ...values].flatMap((writer) => others.map((other) => ({ writer, other }))),
        ...flags.flatMap((writer, index) => [...values, ...flags.slice(index + 1)].map((other) => ({ writer, other }))),
      ]
    }),
}

/** One writer's value is replaced by another's while a player's data is loaded. */
export type ReadBackOverwrite<Writer> = {
  readonly propertyName: string
  readonly writer: Writer
  readonly competitor: Writer
  /** Both are assigned in one step of the generated loader. */
  readonly assignedTogether: boolean
  /** The competitor's value is the one that stays once loading has finished. */
  readonly keptWhenLoaded: boolean
}

export const ReadBackOverwrite = {
  /** `writers` are those of one property, in the order in which the generated loader assigns them. */
  pairs<Writer>(
    { propertyName, writers }: { readonly propertyName: string; readonly writers: readonly Writer[] },
    assignmentOf: (writer: Writer) => unknown,
    readsBackOwnKey: (writer: Writer) => boolean,
  ): readonly ReadBackOverwrite<Writer>[] {
    const assignments = Array.from(Map.groupBy(writers, assignmentOf).values(), (group) => ({
      group,
      last: group.at(-1) ?? invariantViolation('an Apply assigns nothing'),
    }))
    const together = assignments
      .filter(({ group }) => !group.every(readsBackOwnKey))
      .flatMap(({ group, last }) =>
        group.slice(0, -1).map((writer) => ({
          propertyName,
          writer,
          competitor: last,
          assignedTogether: true,
          keptWhenLoaded: true,
        })),
      )
    const contenders = assignments.map(({ last }) => last).filter((writer) => !readsBackOwnKey(writer))
    const competitor = contenders.at(-1)
    if (competitor === undefined) return together
    const keptWhenLoaded = competitor === assignments.at(-1)?.last
    return [
      ...together,
      ...contenders
        .slice(0, -1)
        .map((writer) => ({ propertyName, writer, competitor, assignedTogether: false, keptWhenLoaded })),
    ]
  },
}

function identityOf(writer: PropertyWriter): readonly (string | null)[] {
  switch (writer.resourceKind) {
    case 'masterData':
      return [writer.resourceId, writer.parameterName]
    case 'assetDelivery':
      return [writer.domainTypeId]
    case 'userData': {
      const parameterName = writer.kind === 'existence' ? null : writer.parameterName
      return [writer.resourceId, writer.kind, parameterName, writer.kind === 'zuqRef' ? writer.keyName : null]
    }
    default:
      return assertNever(writer)
  }
}
