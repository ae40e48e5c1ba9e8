import type { TextKey } from '#core/messages/text-key.ts'
import { assertNever } from '#core/values/invariant.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import type { RestorePath, RestoreProblem } from './restore-error.ts'
import { isMappedRestoreRefusal, isRestoreFailure } from './restore-payload-guards.ts'
import type { ValidationCode } from './validation-code.ts'

/** A record of a later subsystem, known here only by its tag; its other members are read with a check. */
export type ErrorRecord = TaggedRecord | { readonly code: string; readonly [member: string]: unknown }

export type TaggedRecord = { readonly kind: string; readonly [member: string]: unknown }

/** Parameters of a translated message. */
export type MessageContext = Readonly<Record<string, unknown>>

/** One error of the domain core as it reaches the pages and the other process. */
export type ApplicationError =
  | NotFoundApplicationError
  | TypedValidationError
  | BindingValidationFailed
  | StructuralProblems
  | SerializationError
  | StorageError
  | RestoreFailedError
  | RegistryError
  | ProjectGenerationFailed
  | InvalidActionTransforms
  | UnresolvedImport
  | AmbiguousTypeName
  | DependencyResolutionFailed
  | PackageNotEditable
  | InstanceReferenceRewriteBlocked
  | HostRefusal

/** Every kind may name the form field that the error belongs to. */
type OnField = { readonly field?: string }

export type NotFoundApplicationError = OnField & {
  readonly kind: 'notFound'
  readonly resourceType: string
  readonly id: string
}

/** A refusal with a code of its own, worded by that code. */
export type TypedValidationError = OnField & {
  readonly kind: 'validationError'
  readonly code: ValidationCode
  /** The finding that the message words in place of the context. */
  readonly cause?: ErrorRecord
  readonly context?: MessageContext
  readonly detail?: TaggedRecord
  /** Names from the owning type down to the place inside an owned schema. */
  readonly ownedSchemaPath?: readonly string[]
  /** Says more than the text of the code, with the same context. */
  readonly messageKey?: TextKey
}

export type BindingValidationFailed = OnField & {
  readonly kind: 'bindingValidationFailed'
  readonly errors: NonEmptyList<TaggedRecord>
}

/** Two or more errors of one edit; `field` is the one they all share. */
type StructuralProblems = OnField & {
  readonly kind: 'structuralProblems'
  readonly errors: readonly ApplicationError[]
}

type SerializationError = OnField & { readonly kind: 'serializationError'; readonly message: string }

/** The host's English message about a file or a store. */
type StorageError = OnField & { readonly kind: 'storageError'; readonly message: string }

type RestoreFailedError = OnField & {
  readonly kind: 'restoreFailed'
  readonly restores?: NonEmptyList<RestoreFailure>
  readonly unchained?: UnchainedRestoreFailures
}

/** Files that could not be restored and gave no detail. */
export type UnchainedRestoreFailures = {
  readonly files: readonly string[]
  /** How many failures named no file. */
  readonly unnamed: number
}

type RegistryError = OnField & {
  readonly kind: 'registryError'
  readonly message: string
  readonly reason?: TaggedRecord
}

type ProjectGenerationFailed = OnField & {
  readonly kind: 'projectGenerationFailed'
  readonly packageFailures: readonly PackageFailure[]
}

export type PackageFailure = {
  readonly packageId: string
  readonly packageName: string
  readonly error: ApplicationError
  readonly subjects: readonly TaggedRecord[]
}

/** What is generated or deployed runs transforms that are wrong or not finished. */
type InvalidActionTransforms = OnField & {
  readonly kind: 'invalidActionTransforms'
  readonly transforms: NonEmptyList<{
    readonly packageId: string
    readonly transformId: string
    /** Nothing in it is wrong, but something is missing. */
    readonly isUnfinished: boolean
  }>
}

type UnresolvedImport = OnField & { readonly kind: 'unresolvedImport'; readonly typeLabel: TypeLabel }

type AmbiguousTypeName = OnField & { readonly kind: 'ambiguousTypeName'; readonly typeLabel: TypeLabel }

type DependencyResolutionFailed = OnField & {
  readonly kind: 'dependencyResolutionFailed'
  readonly firstHopPackageId: string
  readonly typeLabel: TypeLabel
}

export type PackageNotEditable = OnField & { readonly kind: 'packageNotEditable'; readonly packageId: string }

/** References to a moved row cannot follow it, because the referring type does not resolve. */
type InstanceReferenceRewriteBlocked = OnField & {
  readonly kind: 'instanceReferenceRewriteBlocked'
  readonly reason: string
  readonly typeId: string
  readonly typeLabel: TypeLabel
  readonly rowPackage: PackageLabel
  readonly packages: readonly (PackageLabel | undefined)[]
}

/** A service of the host refused; `host` names it, such as "projectDisk". */
type HostRefusal = OnField & { readonly kind: 'hostRefusal'; readonly host: string }

/** How a message names a type: by its name, or by what is known of one that does not resolve. */
export type TypeLabel = TaggedRecord

type PackageLabel = { readonly packageId: string; readonly packageName: string }

export type NonEmptyList<T> = readonly [T, ...T[]]

/** The reported form of a restore error. */
export type RestoreFailure = {
  readonly frame: { readonly path: RestorePath; readonly problem: RestoreProblem }
  /** The file that was being read. */
  readonly file?: string
  /** The package whose content was being restored. */
  readonly package?: PackageLabel
  /** There exactly when the problem is "invalidComposition". */
  readonly cause?: RestoreCause
}

export type RestoreCause =
  | { readonly kind: 'refusal'; readonly error: ApplicationError }
  /** A refusal that is known only by the name of its kind. */
  | { readonly kind: 'unrecognized'; readonly causeKind: string }

export const RestoreFailure = {
  is: (value: unknown): value is RestoreFailure => isRestoreFailure(value),
}

const KINDS: Readonly<Record<ApplicationError['kind'], true>> = {
  ambiguousTypeName: true,
  bindingValidationFailed: true,
  dependencyResolutionFailed: true,
  hostRefusal: true,
  instanceReferenceRewriteBlocked: true,
  invalidActionTransforms: true,
  notFound: true,
  packageNotEditable: true,
  projectGenerationFailed: true,
  registryError: true,
  restoreFailed: true,
  serializationError: true,
  storageError: true,
  structuralProblems: true,
  unresolvedImport: true,
  validationError: true,
}

/** For members of records that are known here only by their tag. */
export const isApplicationError = (value: unknown): value is ApplicationError =>
  isPlainObject(value) && typeof value.kind === 'string' && Object.hasOwn(KINDS, value.kind)

export function typedValidationError(error: Omit<TypedValidationError, 'kind'>): TypedValidationError {
  return { kind: 'validationError', ...error }
}

export const ApplicationError = {
  notFound: (resourceType: string, id: string): NotFoundApplicationError => ({ kind: 'notFound', resourceType, id }),

  bindingValidationFailed: (errors: BindingValidationFailed['errors']): BindingValidationFailed => ({
    kind: 'bindingValidationFailed',
    errors,
  }),

  structuralProblems: (errors: readonly ApplicationError[], options: OnField = {}): StructuralProblems => ({
    kind: 'structuralProblems',
    errors,
    ...options,
  }),

  serializationError: (message: string): SerializationError => ({ kind: 'serializationError', message }),

  storageError: (message: string): StorageError => ({ kind: 'storageError', message }),

  restoreFailed: (options: Omit<RestoreFailedError, 'kind'>): RestoreFailedError => ({
    kind: 'restoreFailed',
    ...options,
  }),

  registryError: (message: string, reason?: RegistryError['reason']): RegistryError => ({
    kind: 'registryError',
    message,
    reason,
  }),

  projectGenerationFailed: (packageFailures: readonly PackageFailure[]): ProjectGenerationFailed => ({
    kind: 'projectGenerationFailed',
    packageFailures,
  }),

  invalidActionTransforms: (transforms: InvalidActionTransforms['transforms']): InvalidActionTransforms => ({
    kind: 'invalidActionTransforms',
    transforms,
  }),

  unresolvedImport: (options: Omit<UnresolvedImport, 'kind'>): UnresolvedImport => ({
    kind: 'unresolvedImport',
    ...options,
  }),

  ambiguousTypeName: (options: Omit<AmbiguousTypeName, 'kind'>): AmbiguousTypeName => ({
    kind: 'ambiguousTypeName',
    ...options,
  }),

  dependencyResolutionFailed: (options: Omit<DependencyResolutionFailed, 'kind'>): DependencyResolutionFailed => ({
    kind: 'dependencyResolutionFailed',
    ...options,
  }),

  packageNotEditable: (packageId: string): PackageNotEditable => ({ kind: 'packageNotEditable', packageId }),

  instanceReferenceRewriteBlocked: (
    options: Omit<InstanceReferenceRewriteBlocked, 'kind'>,
  ): InstanceReferenceRewriteBlocked => ({ kind: 'instanceReferenceRewriteBlocked', ...options }),

  /** Whether a value is an application error that may be the cause of a refused composition. */
  isRestoreRefusal: (value: unknown): value is ApplicationError => isMappedRestoreRefusal(value, 0),

  /** The plain value from which issue identities are computed: packages by id, binding errors by `keyOf`. */
  identityValue(error: ApplicationError, keyOf: (bindingError: TaggedRecord) => unknown): unknown {
    const reduced = (inner: ApplicationError) => ApplicationError.identityValue(inner, keyOf)
    switch (error.kind) {
      case 'bindingValidationFailed':
        return { ...error, errors: error.errors.map(keyOf) }
      case 'structuralProblems':
        return { ...error, errors: error.errors.map(reduced) }
      case 'projectGenerationFailed':
        return {
          ...error,
          packageFailures: error.packageFailures.map(({ packageId, error: failure, subjects }) => ({
            packageId,
            error: reduced(failure),
            subjects,
          })),
        }
      case 'restoreFailed':
        return {
          ...error,
          restores: error.restores?.map(({ frame, file, package: owner, cause }) => ({
            frame,
            file,
            packageId: owner?.packageId,
            cause: cause?.kind === 'refusal' ? reduced(cause.error) : cause,
          })),
        }
      case 'notFound':
      case 'validationError':
      case 'serializationError':
      case 'storageError':
      case 'registryError':
      case 'invalidActionTransforms':
      case 'unresolvedImport':
      case 'ambiguousTypeName':
      case 'dependencyResolutionFailed':
      case 'packageNotEditable':
      case 'instanceReferenceRewriteBlocked':
      case 'hostRefusal':
        return error
      default:
        return assertNever(error)
    }
  },
}
