/*
 * Builds the records that describe what went wrong while a project or package folder was read: a
 * kind, paths, an English message and a text for the window. Most factories go through localized,
 * which completes the text key, and then withText, which translates it to English unless a message
 * was given. Hence both wordings usually come from one key. The others pass a complete key to
 * withText or write the record out themselves. No factory keeps state.
 */
import type { LoadFailureKind } from '#core/contract/failure-kinds.ts'
import type { MessageLocalization } from '#core/contract/project-channels.ts'
import { translateEnglish } from '#core/messages/english.ts'
import type { TextBelow, TextKey } from '#core/messages/text-key.ts'
import type { RestoreFailure } from '#core/values/errors/application-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/** The files and folders that a problem concerns, the main one first. */
type Paths = readonly [string, ...string[]]

/**
 * Kind is a type parameter so that checking kind on a diagnostic narrows it to the member with the
 * matching extra fields.
 */
type Problem<Kind extends LoadFailureKind> = {
  readonly kind: Kind
  readonly paths: Paths
  /** English. What the window says too, unless commands have another way out. */
  readonly message: string
  /**
   * Optional here, but LocalizedDiagnostic makes it required for its kinds.
   */
  readonly localization?: MessageLocalization
}

/** What the window says in place of the English message. */
type LoadText = {
  /**
   * Only the part below the prefix, which localized puts in front: "notRead" becomes
   * "validation:adapters.project.load.notRead".
   */
  readonly key: TextBelow<'validation:adapters.project.load'>
  readonly params: MessageLocalization['params']
}

/**
 * Kinds that need no field beyond the common ones.
 */
type PlainKind =
  | 'binding_partial_failure'
  | 'circular_dependency'
  | 'duplicate_id'
  | 'invalid_entry'
  | 'missing_reference'
  | 'resource_dir_name_mismatch'
  | 'schema_mismatch'

/**
 * Defined by exclusion, so a kind newly added to LoadFailureKind lands here and must have a
 * localization until it is listed elsewhere.
 */
type LocalizedKind = Exclude<LoadFailureKind, PlainKind | 'io_error' | 'parse_error' | 'restore_failed'>

type LocalizedDiagnostic = Problem<LocalizedKind> & {
  readonly localization: MessageLocalization
  /** Which dependency could not be taken as it was declared, and why. */
  readonly dependencyFailure?: { readonly source: 'external' | 'remote'; readonly kind: string }
}

/** A problem found while a project or package folder was read. */
export type ProjectLoadDiagnostic =
  | Problem<PlainKind>
  | (Problem<'io_error' | 'parse_error'> & { readonly cause: string })
  | (Problem<'restore_failed'> & { readonly restore: RestoreFailure })
  | LocalizedDiagnostic

/** Packages that depend on each other in a circle, with one way around it. */
type CyclicDependencies = {
  readonly packages: readonly { readonly id: PackageId; readonly name: string }[]
  readonly dependencyEdges: readonly { readonly packageId: PackageId; readonly dependencyPackageId: PackageId }[]
  /**
   * Both lists are joined as they come, so a closed circle has to repeat its first package at the
   * end, as in event, shop, event.
   */
  readonly representativeCycle: {
    readonly packageIds: readonly PackageId[]
    readonly packageNames: readonly string[]
  }
}

/**
 * Handed on whole as the params of the text, so renaming a field here changes what the text can
 * refer to.
 */
type UnpinnedDependency = { readonly packageId: string; readonly pinned: string; readonly dependedBy: string }

type UnavailableDependency = {
  readonly packageId: string
  readonly reason: string
  readonly declarers: readonly string[]
}

/** Why a dependency is missing, with what its text names. */
type DependencyFailure = {
  readonly kind: string
  /**
   * A complete key, unlike the one in LoadText, since it is used without a prefix.
   */
  readonly textKey: TextKey
  readonly params: MessageLocalization['params']
}

/**
 * Limits the names in the message only; the paths of the diagnostic are not cut.
 */
const MAX_SHOWN_STRAYS = 10

/**
 * plain and worded are called while this object is built, which works because function
 * declarations are hoisted. withText is a const further down, so it may be reached only from
 * inside a factory, once the module has loaded.
 */
export const ProjectLoadDiagnostics = {
  bindingPartialFailure: plain('binding_partial_failure'),
  duplicateId: plain('duplicate_id'),
  invalidEntry: plain('invalid_entry'),
  resourceDirNameMismatch: plain('resource_dir_name_mismatch'),
  schemaMismatch: plain('schema_mismatch'),

  // The cause goes in twice: into the params for the text, and as the field that this kind
  // requires.
  ioError: (paths: Paths, cause: string): ProjectLoadDiagnostic => ({
    ...localized('io_error', paths, { key: 'notRead', params: { path: paths[0], cause } }),
    cause,
  }),

  // The missing file is the main path, but the text names the project folder. The key lies outside
  // the load prefix, hence withText instead of localized.
  headerMissing: (path: string, projectDir: string, cause: string): ProjectLoadDiagnostic => ({
    ...withText('io_error', [path, projectDir], {
      messageKey: 'validation:adapters.project.open.projectFileMissing',
      params: { path: projectDir },
    }),
    cause,
  }),

  /** By who knows the headers of other versions. */
  headerRefused: (path: string, localization: MessageLocalization): ProjectLoadDiagnostic =>
    withText('schema_mismatch', [path], localization),

  // Shares its kind with ioError, so only the message key tells them apart. The cause is left out
  // of the params and stays in its own field.
  accessDenied: (paths: Paths, cause: string): ProjectLoadDiagnostic => ({
    ...localized('io_error', paths, { key: 'accessDenied', params: { path: paths[0] } }),
    cause,
  }),

  // The limit is given to the text in bytes, as a string; the reader's own message becomes the
  // cause.
  fileTooLarge: (path: string, read: { message: string; maxBytes: number }): ProjectLoadDiagnostic => ({
    ...localized('io_error', [path], { key: 'fileTooLarge', params: { path, limit: String(read.maxBytes) } }),
    cause: read.message,
  }),

  parseError: (paths: Paths, cause: string): ProjectLoadDiagnostic => ({
    ...localized('parse_error', paths, { key: 'fileDamaged', params: { path: paths[0] } }),
    cause,
  }),

  /** A merge has left both versions in the file. */
  openConflict: (path: string): ProjectLoadDiagnostic => ({
    ...localized('parse_error', [path], { key: 'openConflict', params: { path } }),
    cause: 'It holds conflict markers',
  }),

  // This kind has no cause field: the cause appears only in the text, and restore carries the
  // failure as data.
  restoreFailed: (paths: Paths, cause: string, restore: RestoreFailure): ProjectLoadDiagnostic => ({
    ...localized('restore_failed', paths, { key: 'partUnreadable', params: { path: paths[0], cause } }),
    restore,
  }),

  // Commands get the full list of packages, edges and ids, while the window's text receives one
  // way around by names alone.
  circularDependencyComponent(paths: Paths, component: CyclicDependencies): ProjectLoadDiagnostic {
    const { packages, dependencyEdges, representativeCycle } = component
    const members = packages.map(({ id, name }) => `${name} (${id})`).join(', ')
    const edges = dependencyEdges.map((edge) => `${edge.packageId} -> ${edge.dependencyPackageId}`).join(', ')
    const names = representativeCycle.packageNames.join(' -> ')
    const ids = representativeCycle.packageIds.join(' -> ')
    const message =
      `Circular dependency detected among ${members}. Dependencies: ${edges}. ` +
      `Example cycle: ${names} (IDs: ${ids})`
    // The window's text gets "Event → Shop → Event", where the message for commands writes "->".
    const params = { cycle: representativeCycle.packageNames.join(' → ') }
    return localized('circular_dependency', paths, { key: 'circularDependency', params }, message)
  },

  /** `origin` tells whether the package was read from its folder or built from a script. */
  selfDependency(manifest: string, packageId: string, origin: 'manifest' | 'dsl'): ProjectLoadDiagnostic {
    // Used only for a package built from a script, whose dependencies are declared there and not
    // in the manifest.
    const ofScript =
      `The package "${packageId}" lists itself in its dependencies, and a package cannot depend on itself. ` +
      `Remove the dependency on "${packageId}" from the package's DSL (dsl/index.ts).`
    // Without "as const" the key would widen to string and no longer fit LoadText.
    const text = { key: 'selfDependency', params: { packageId, manifest } } as const
    // Passing undefined makes the default parameter of withText apply, so a package read from its
    // manifest gets the translated text.
    return localized('self_dependency', [manifest], text, origin === 'dsl' ? ofScript : undefined)
  },

  dependencyNotFound: (manifest: string, packageId: string): ProjectLoadDiagnostic =>
    localized('dependency_not_found', [manifest], { key: 'dependencyNotFound', params: { packageId, manifest } }),

  varnVersionUnsupported(given: {
    readonly path: string
    readonly packageId: string
    readonly required: string
    readonly running: string
  }): ProjectLoadDiagnostic {
    // Splits off the path; packageId, required and running remain as the params.
    const { path, ...params } = given
    return localized('varn_version_unsupported', [path], { key: 'varnVersionUnsupported', params })
  },

  unnamedPackageId: (manifest: string, packageId: string): ProjectLoadDiagnostic =>
    localized('unnamed_package_id', [manifest], { key: 'unnamedPackageId', params: { packageId, manifest } }),

  /** Entries of the packages folder that belong to no package; `names` are those that a message shows. */
  strayEntries(directory: string, strayPaths: readonly string[], names: readonly string[]): ProjectLoadDiagnostic {
    const entries = names.slice(0, MAX_SHOWN_STRAYS).join(', ')
    // Twelve names give 2, ten give 0, and for four the maximum turns -6 into 0.
    const more = Math.max(0, names.length - MAX_SHOWN_STRAYS)
    // Exactly ten names still use the text without a remainder.
    const key = more === 0 ? 'strayEntries' : 'strayEntriesTruncated'
    // Both texts get the same params, with the numbers as strings; count is the total, not the
    // number shown.
    const params = { entries, count: String(names.length), more: String(more), directory }
    return localized('stray_entries', [directory, ...strayPaths], { key, params })
  },

  /** The judge of an interrupted save words what it left behind and what to do. */
  interruptedSave: worded('interrupted_save'),
  lockUnavailable: worded('lock_unavailable'),

  // Written out because the message has its own wording here and is not the translation of the
  // key.
  projectMissing: (path: string): ProjectLoadDiagnostic => ({
    kind: 'project_missing',
    paths: [path],
    message: `Project directory is missing: ${path}`,
    localization: { messageKey: 'validation:adapters.project.open.directoryMissing', params: { path } },
  }),

  localDependencyRefused(path: string, packageId: string): ProjectLoadDiagnostic {
    // Replaces the translation for commands; the window's text still comes from the key below.
    const message = `The project was not opened, because reading the package "${packageId}" from ${path} was not allowed`
    const text = { key: 'localDependencyRefused', params: { packageId, path } } as const
    return localized('local_dependency_refused', [path], text, message)
  },

  /** The outcome of the load stands. */
  lockNotReleased(lockFile: string, outcome: 'loaded' | 'failed'): ProjectLoadDiagnostic {
    // The kind is the same after either outcome, so only the text says whether the project was
    // loaded.
    const key = outcome === 'loaded' ? 'loadLockNotReleased' : 'loadLockNotReleasedAfterFailure'
    return localized('lock_not_released', [lockFile], { key, params: { lockFile } })
  },

  lockFileUnreadable: (lockFile: string, cause: string): ProjectLoadDiagnostic =>
    localized('lock_file_unreadable', [lockFile], { key: 'lockFileUnreadable', params: { lockFile, cause } }),

  /** `entry` names the entry in the lock file, `value` is what stands there for a package id. */
  invalidLockEntry: (lockFile: string, entry: string, value: string): ProjectLoadDiagnostic =>
    localized('invalid_lock_entry', [lockFile], {
      key: 'lockEntryInvalidPackageId',
      params: { lockFile, entry, value },
    }),

  /** `pinned` is the release that was loaded, as in "acme/items@4f2a". */
  unpinnedDependency(path: string, params: UnpinnedDependency): ProjectLoadDiagnostic {
    // The kind in dependencyFailure repeats the last part of the text key, so the two should
    // change together.
    return {
      ...localized('unpinned_dependency', [path], { key: 'remoteDependency.unpinnedResolved', params }),
      dependencyFailure: { source: 'remote', kind: 'unpinnedResolved' },
    }
  },

  // The caller supplies both the finished message and a complete text key, so nothing is
  // translated or prefixed.
  externalDependencyUnavailable: (
    path: string,
    message: string,
    failure: DependencyFailure,
  ): ProjectLoadDiagnostic => ({
    kind: 'external_dependency_unavailable',
    paths: [path],
    message,
    localization: { messageKey: failure.textKey, params: failure.params },
    dependencyFailure: { source: 'external', kind: failure.kind },
  }),

  /** `declarers` are the packages that depend on the missing one; `reason` is a part of a sentence. */
  remoteDependencyUnavailable(
    path: string,
    { packageId, reason, declarers }: UnavailableDependency,
    failure: DependencyFailure,
  ): ProjectLoadDiagnostic {
    // The ids are quoted for the message, as in "shop", "event", but go into the params unquoted.
    const dependents = declarers.map((id) => `"${id}"`).join(', ')
    const message = `Remote dependency package "${packageId}" could not be loaded: ${reason} (depended on by ${dependents})`
    // packageId and declarers come after the spread, so they win over params of the same name in
    // the failure.
    const params = { ...failure.params, packageId, declarers: declarers.join(', ') }
    return {
      kind: 'remote_dependency_unavailable',
      paths: [path],
      message,
      localization: { messageKey: failure.textKey, params },
      dependencyFailure: { source: 'remote', kind: failure.kind },
    }
  },
}

/**
 * Makes a factory for one kind whose caller gives the key below the load prefix and its params.
 */
function plain<Kind extends PlainKind>(kind: Kind) {
  return (paths: Paths, text: LoadText): ProjectLoadDiagnostic => localized(kind, paths, text)
}

/**
 * Unlike plain, takes a complete message key, so the text may lie outside the load prefix.
 */
function worded(kind: LocalizedKind) {
  return (paths: Paths, localization: MessageLocalization): ProjectLoadDiagnostic => withText(kind, paths, localization)
}

/**
 * The return type makes localization required, which lets the result serve as a
 * LocalizedDiagnostic too.
 */
function localized<Kind extends LoadFailureKind>(
  kind: Kind,
  paths: Paths,
  { key, params }: LoadText,
  messageForCommands?: string,
): Problem<Kind> & { readonly localization: MessageLocalization } {
  return withText(kind, paths, { messageKey: `validation:adapters.project.load.${key}`, params }, messageForCommands)
}

/**
 * The default message is worked out from the localization parameter before it, and only when the
 * message is undefined.
 */
const withText = <Kind extends LoadFailureKind>(
  kind: Kind,
  paths: Paths,
  localization: MessageLocalization,
  message = translateEnglish(localization.messageKey, localization.params),
): Problem<Kind> & { readonly localization: MessageLocalization } => ({ kind, paths, message, localization })
