/*
 * Models what an action does as one of four kinds: a fixed action with request bindings, a
 * property of the row, one transform call, or a list of such calls. Unknown JSON enters through
 * restoreStoredActionProgram, which salvages request bindings, or through the strict
 * ActionProgram.restore built upon it. Edits walk down to sources or calls and hand back the same
 * object when nothing changed, so callers can compare by identity. Programs are treated as
 * immutable, which the cached snapshots depend on.
 */
import { mapIfChanged } from '#core/values/collections/collection.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import type { RestoreRejection, SalvagingResult } from '#core/values/errors/restore-rejection.ts'
import { assertNever } from '#core/values/invariant.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { getStructuralBindingSources } from './binding-kinds.ts'
import { localTypeIdsOf, localTypeIdsOfSource, mapBindingSources } from './binding-references.ts'
import { BindingSource } from './binding-source.ts'
import { restoreRuntimeBinding, salvageBindings } from './restore-binding.ts'
import { type ArgumentsAround, TransformCall, TransformInvocation } from './transform-invocation.ts'
import type { RuntimeValueBinding } from './value-binding.ts'
import { ValueBindingCollection } from './value-binding-collection.ts'

/** Stands for a program where findings name the parameter that they concern; no field has such a name. */
export const ACTION_PROGRAM_PATH = BindingParameterPath.trusted('$program')

/** The member of an action's value that holds its request. */
export const ACTION_REQUEST_FIELD = 'request'

/** Calls one action with the request that the bindings build. */
export type ConcreteProgram = {
  readonly kind: 'concrete'
  /** As it was written, which may be blank or name no action. */
  readonly actionName: UnverifiedKvxActionName
  /**
   * A collection rather than an array, which is why toSnapshotDto has to turn it into an array for
   * the stored form.
   */
  readonly requestBindings: ValueBindingCollection<RuntimeValueBinding>
}

/** Takes the action from a property of the row; the property may not be chosen yet. */
export type DomainPropertyProgram = { readonly kind: 'domainProperty'; readonly source?: BindingSource }

export type TransformProgram = { readonly kind: 'transform'; readonly invocation: TransformInvocation }

export type TransformEntriesProgram = {
  readonly kind: 'transformEntries'
  readonly entries: readonly TransformInvocation[]
}

/** Which backend action a master data resource, or one of its action properties, performs. */
export type CallInProgram = { readonly entryIndex: number; readonly around: ArgumentsAround }

/**
 * The kind tells the members apart. A further kind makes the switches that end in assertNever and
 * the FIELDS table fail to compile, but transformInvocations, collectSources and mapCalls test
 * with conditions and would let it pass as a program without calls.
 */
export type ActionProgram = ConcreteProgram | DomainPropertyProgram | TransformProgram | TransformEntriesProgram

/**
 * The fields that a stored program of each kind may have beside its kind. A listed field need not
 * be present: a domainProperty program may lack its source.
 */
const FIELDS: Readonly<Record<ActionProgram['kind'], readonly string[]>> = {
  concrete: ['actionName', 'requestBindings'],
  domainProperty: ['source'],
  transform: ['invocation'],
  transformEntries: ['entries'],
}

/**
 * Shared by the kinds that have nothing to salvage; the readonly type keeps callers from adding to
 * it.
 */
const NO_REJECTIONS: readonly RestoreRejection[] = []

/**
 * Keyed by the program object, so an entry can be collected together with its program. A program
 * changed in place would keep its old snapshot; edits therefore have to create a new object.
 */
const snapshots = new WeakMap<ConcreteProgram, object>()

export const ActionProgram = {
  // Gives the outermost calls only. Calls nested in arguments are reached through TransformCall,
  // as collectSources and mapCalls do.
  transformInvocations(program: ActionProgram): readonly TransformInvocation[] {
    if (program.kind === 'transform') return [program.invocation]
    return program.kind === 'transformEntries' ? program.entries : []
  },

  /** The sources that the program reads, also for its request. */
  collectSources(program: ActionProgram): readonly BindingSource[] {
    // Bindings whose kind holds no source, expressions among them, add nothing here.
    if (program.kind === 'concrete') return program.requestBindings.toArray().flatMap(getStructuralBindingSources)
    if (program.kind === 'domainProperty') return program.source === undefined ? [] : [program.source]
    // Going depth first brings in the arguments of nested calls too. An argument that calls a
    // transform adds no source of its own, only those which its inner arguments read.
    return ActionProgram.transformInvocations(program)
      .flatMap((invocation) => TransformCall.argumentsDepthFirst(invocation))
      .flatMap(({ source }) => (source.kind === 'domainProperty' ? [source.source] : []))
  },

  /** The program with other sources in the place of those that it reads. */
  mapSources(program: ActionProgram, map: (source: BindingSource) => BindingSource): ActionProgram {
    switch (program.kind) {
      case 'concrete': {
        const bindings = program.requestBindings.toArray()
        // The comparison below relies on mapIfChanged returning the given array when map returned
        // each source as it was.
        const mapped = mapIfChanged(bindings, (binding) => mapBindingSources(binding, map))
        return mapped === bindings ? program : { ...program, requestBindings: ValueBindingCollection.of(mapped) }
      }
      case 'domainProperty': {
        // Without a chosen source map is not called, and undefined equals undefined below, so the
        // program comes back as it is.
        const source = program.source && map(program.source)
        return source === program.source ? program : { ...program, source }
      }
      case 'transform':
      case 'transformEntries':
        return mapInvocations(program, (invocation) =>
          TransformCall.mapProperties(invocation, (property) => {
            const source = map(property.source)
            // Keeping the property object lets the calls around it, and finally the program, keep
            // their identity as well.
            return source === property.source ? property : { ...property, source }
          }),
        )
      default:
        return assertNever(program)
    }
  },

  /** The program with other calls of transforms in the place of its own, also of those in arguments. */
  mapCalls: (
    program: ActionProgram,
    map: (call: TransformInvocation, place: CallInProgram) => TransformInvocation,
  ): ActionProgram =>
    program.kind === 'transform' || program.kind === 'transformEntries'
      ? mapInvocations(program, (invocation, entryIndex = 0) =>
          TransformCall.mapCalls(invocation, (call, around) => map(call, { entryIndex, around })),
        )
      : program,

  /** Domain types of the own package that the program needs, as often as it names them. */
  localTypeIds: (program: ActionProgram): readonly DomainTypeId[] =>
    program.kind === 'concrete'
      ? program.requestBindings.toArray().flatMap(localTypeIdsOf)
      : ActionProgram.collectSources(program).flatMap(localTypeIdsOfSource),

  // Identity answers first and spares the serialization. Otherwise the canonical texts of the
  // stored forms decide, in which the order of entries counts: give then take differs from take
  // then give.
  equals: (a: ActionProgram, b: ActionProgram): boolean =>
    a === b ||
    DomainFingerprint.canonicalize(ActionProgram.toSnapshotDto(a)) ===
      DomainFingerprint.canonicalize(ActionProgram.toSnapshotDto(b)),

  /** The stored form, the same object for the same program. */
  toSnapshotDto: (program: ActionProgram): object =>
    program.kind === 'concrete'
      ? cachedCompute(snapshots, program, () => ({ ...program, requestBindings: program.requestBindings.toArray() }))
      : program,

  renamePackageId(program: ActionProgram, oldId: PackageId, newId: PackageId): ActionProgram {
    const rename = (invocation: TransformInvocation) => TransformInvocation.renamePackageId(invocation, oldId, newId)
    switch (program.kind) {
      case 'concrete':
        // The program stays the same object only if the collection returns itself when the rename
        // touches none of its bindings.
        return withRequestBindings(program, program.requestBindings.renamePackageId(oldId, newId))
      case 'domainProperty':
        return ActionProgram.mapSources(program, (source) => BindingSource.renamePackageId(source, oldId, newId))
      case 'transform':
      case 'transformEntries':
        return mapInvocations(program, rename)
      default:
        return assertNever(program)
    }
  },

  /** Without what the program reads of a deleted type of its package. */
  withClearedLocalTypeRefs(program: ActionProgram, typeId: DomainTypeId): ActionProgram {
    switch (program.kind) {
      case 'concrete':
        return withRequestBindings(program, program.requestBindings.withClearedLocalTypeRefs(typeId))
      case 'domainProperty':
        // The source is dropped as a key, not set to undefined, which leaves the same form as a
        // program whose property was not chosen yet.
        return ActionProgram.localTypeIds(program).includes(typeId) ? { kind: 'domainProperty' } : program
      case 'transform':
      case 'transformEntries':
        return mapInvocations(program, (invocation) => withoutReadsOf(invocation, typeId))
      default:
        return assertNever(program)
    }
  },

  /** For edits: one faulty request binding fails the program. */
  restore(json: unknown): Result<ActionProgram, RestoreError> {
    // Salvages first and then turns the first rejection into the failure. With a faulty note in
    // the second of three bindings, the error has the path requestBindings, 1, note; further
    // rejections are not told.
    const restored = restoreStoredActionProgram(json)
    if (restored.kind === 'failure') return restored
    const [rejection] = restored.rejections
    return rejection === undefined ? restored : Result.failure(rejection.error)
  },
}

/** Leaves request bindings out that cannot be restored, and tells them beside the program. */
export function restoreStoredActionProgram(json: unknown): SalvagingResult<ActionProgram> {
  // Has to run first: fieldsOf and the branches below take the shape for granted, and restoreOther
  // treats each kind that it does not name as domainProperty.
  const refusal = RestoreError.unlessTaggedObject(json, 'action program', FIELDS, 'action program kind')
  if (refusal) return refusal
  const fields = RestoreError.fieldsOf(json)
  if (fields.kind === 'concrete') return restoreConcrete(fields)
  const restored = restoreOther(fields)
  // The other kinds are restored whole or not at all, so a success has no rejections to tell.
  return restored.kind === 'failure' ? restored : { ...restored, rejections: NO_REJECTIONS }
}

/**
 * Compares by identity, so a collection that was rebuilt with equal content still yields a new
 * program.
 */
const withRequestBindings = (
  program: ConcreteProgram,
  requestBindings: ConcreteProgram['requestBindings'],
): ConcreteProgram => (requestBindings === program.requestBindings ? program : { ...program, requestBindings })

/**
 * Applies the mapper to the outermost calls and keeps the program when each call comes back as the
 * same object. A single transform passes no entry index, for which mapCalls falls back to 0.
 */
function mapInvocations(
  program: TransformProgram | TransformEntriesProgram,
  mapper: (invocation: TransformInvocation, entryIndex?: number) => TransformInvocation,
): ActionProgram {
  if (program.kind === 'transform') {
    const invocation = mapper(program.invocation)
    return invocation === program.invocation ? program : { ...program, invocation }
  }
  const entries = mapIfChanged(program.entries, mapper)
  return entries === program.entries ? program : { ...program, entries }
}

/** An argument that reads the type goes; one that calls a transform stays, with what is left of the call. */
function withoutReadsOf(invocation: TransformInvocation, typeId: DomainTypeId): TransformInvocation {
  const kept = invocation.arguments.filter(
    ({ source }) => source.kind !== 'domainProperty' || !localTypeIdsOfSource(source.source).includes(typeId),
  )
  // Goes down into nested calls of any depth. A nested call that loses its last argument stays as
  // a call with an empty list, so the argument that holds it is kept.
  const args = mapIfChanged(kept, (argument) => {
    if (argument.source.kind !== 'actionTransformRef') return argument
    const nested = withoutReadsOf(argument.source.invocation, typeId)
    if (nested === argument.source.invocation) return argument
    return { ...argument, source: { ...argument.source, invocation: nested } }
  })
  // The filter creates a new array even when it drops nothing, so identity alone cannot tell. The
  // first test finds changed nested calls, the second dropped arguments: of name and count, where
  // name reads the type, one of two is left and the call is rebuilt.
  const isSame = args === kept && kept.length === invocation.arguments.length
  return isSame ? invocation : { ...invocation, arguments: args }
}

/**
 * A bad action name or a request list that fails as a whole fails the program; a single faulty
 * binding only ends up among the rejections.
 */
function restoreConcrete(fields: Readonly<Record<string, unknown>>): SalvagingResult<ActionProgram> {
  const actionName = RestoreError.textAt(['actionName'], fields.actionName)
  if (actionName.kind === 'failure') return actionName
  // Handed to salvageBindings to be filled, and returned beside the program afterwards.
  const rejections: RestoreRejection[] = []
  const bindings = salvageBindings(['requestBindings'], fields.requestBindings, restoreRuntimeBinding, rejections)
  if (bindings.kind === 'failure') return bindings
  const program: ActionProgram = {
    kind: 'concrete',
    actionName: UnverifiedKvxActionName(actionName.value),
    requestBindings: ValueBindingCollection.of(bindings.value),
  }
  return { kind: 'success', value: program, rejections }
}

function restoreOther({ kind, source, invocation, entries }: Readonly<Record<string, unknown>>) {
  if (kind === 'transform') {
    return Result.map(
      RestoreError.at(['invocation'], TransformInvocation.restore(invocation)),
      (restored): ActionProgram => ({ kind, invocation: restored }),
    )
  }
  if (kind === 'transformEntries') {
    // Calls have no salvage path as request bindings do: a failure among the entries is the
    // failure of the program.
    return Result.map(
      RestoreError.traverseArray(['entries'], entries, TransformInvocation.restore),
      (restored): ActionProgram => ({ kind, entries: restored }),
    )
  }
  // An absent source leaves the key out altogether, which matches the form that clearing a deleted
  // type produces.
  return Result.map(
    RestoreError.optionalAt(['source'], source, BindingSource.restore),
    (restored): ActionProgram => ({
      kind: 'domainProperty',
      ...(restored === undefined ? {} : { source: restored }),
    }),
  )
}
