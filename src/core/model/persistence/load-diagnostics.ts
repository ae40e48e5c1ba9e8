/*
 * Builds the problems that reading a project or package folder can report, as plain objects with a
 * kind, the paths concerned, an English message and a localization for the window. Callers pass
 * either a finished message or the facts from which a maker words one. Most makers go through
 * `localized`, which completes a short text key; those that hold a full key set the localization
 * themselves. The kinds are divided among types by what has to come with them, so the compiler
 * checks that a maker supplies it.
 */
import type { LoadFailureKind } from '#core/contract/failure-kinds.ts'
import type { MessageLocalization } from '#core/contract/project-channels.ts'
import type { TextBelow, TextKey } from '#core/messages/text-key.ts'
import { APP_NAME } from '#core/values/app-identity.ts'
import type { RestoreFailure } from '#core/values/errors/application-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/** The files and folders that a problem concerns, the main one first. */
type Paths = readonly [string, ...string[]]

type Problem<Kind extends LoadFailureKind> = {
  readonly kind: Kind
  readonly paths: Paths
  /** An English sentence. */
  readonly message: string
  /**
   * Optional in this type, but of the makers below only those from `plain` can leave it out.
   */
  readonly localization?: MessageLocalization
}

/** What the window says in place of the English message. */
type LoadText = {
  /**
   * Relative to `validation:adapters.project.load`, which `localized` puts in front: `notRead`
   * becomes `validation:adapters.project.load.notRead`.
   */
  readonly key: TextBelow<'validation:adapters.project.load'>
  readonly params: MessageLocalization['params']
}

/**
 * Kinds whose English message may stand alone. One that is taken off this list falls to
 * `LocalizedKind` and must have a localization from then on.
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
 * A kind newly added to `LoadFailureKind` lands here, and so needs a localization unless it is put
 * into `PlainKind`. The three kinds named apart have variants with a field of their own, `cause`
 * or `restore`.
 */
type LocalizedKind = Exclude<LoadFailureKind, PlainKind | 'io_error' | 'parse_error' | 'restore_failed'>

type LocalizedDiagnostic = Problem<LocalizedKind> & {
  /**
   * Together with `Problem` this turns the optional localization into a required one.
   */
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
  /**
   * `packageId` is the one that depends on the other; the message writes this as `shop -> event`.
   */
  readonly dependencyEdges: readonly { readonly packageId: PackageId; readonly dependencyPackageId: PackageId }[]
  /**
   * Has to come closed, with the first package again at the end, because the text joins the lists
   * as they are: `Event -> Shop -> Event`.
   */
  readonly representativeCycle: {
    readonly packageIds: readonly PackageId[]
    readonly packageNames: readonly string[]
  }
}

/**
 * The whole object is also passed on as the params of the text, so renaming a field here changes
 * what the localized text receives.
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
   * A full key, unlike `LoadText.key`, so it must not go through `localized`, which would add the
   * prefix a second time.
   */
  readonly textKey: TextKey
  readonly params: MessageLocalization['params']
}

const MAX_SHOWN_STRAYS = 10

/**
 * `plain` and `worded` are called while this object is being built, before the lines that define
 * them. They have to stay hoisted function declarations: as constants they would throw when the
 * module loads. `localized` can be a constant because it first runs when a diagnostic is made.
 */
export const ProjectLoadDiagnostics = {
  bindingPartialFailure: plain('binding_partial_failure'),
  duplicateId: plain('duplicate_id'),
  invalidEntry: plain('invalid_entry'),
  resourceDirNameMismatch: plain('resource_dir_name_mismatch'),
  schemaMismatch: plain('schema_mismatch'),

  // The cause is kept twice, among the params for the localized text and as a field of the
  // diagnostic.
  ioError: (paths: Paths, message: string, cause: string): ProjectLoadDiagnostic => ({
    ...localized('io_error', paths, message, 'notRead', { path: paths[0], cause }),
    cause,
  }),

  // Has the same kind as `ioError`, so the text key is what sets the two apart. The cause is not
  // among the params and stays in its field.
  accessDenied: (paths: Paths, message: string, cause: string): ProjectLoadDiagnostic => ({
    ...localized('io_error', paths, message, 'accessDenied', { path: paths[0] }),
    cause,
  }),

  // Also an `io_error`. `message` is the English sentence of the diagnostic, while the message in
  // `read` becomes its cause; the limit goes into the params as text, in bytes.
  fileTooLarge: (
    path: string,
    message: string,
    read: { message: string; maxBytes: number },
  ): ProjectLoadDiagnostic => ({
    ...localized('io_error', [path], message, 'fileTooLarge', { path, limit: String(read.maxBytes) }),
    cause: read.message,
  }),

  parseError: (paths: Paths, message: string, cause: string): ProjectLoadDiagnostic => ({
    ...localized('parse_error', paths, message, 'fileDamaged', { path: paths[0] }),
    cause,
  }),

  /** A merge has left both versions in the file. */
  openConflict: (path: string, message: string): ProjectLoadDiagnostic => ({
    ...localized('parse_error', [path], message, 'openConflict', { path }),
    cause: 'It holds conflict markers',
  }),

  // The localized text gets only the first path; the details of the failure travel in `restore`.
  restoreFailed: (paths: Paths, message: string, restore: RestoreFailure): ProjectLoadDiagnostic => ({
    ...localized('restore_failed', paths, message, 'partUnreadable', { path: paths[0] }),
    restore,
  }),

  circularDependencyComponent(paths: Paths, component: CyclicDependencies): ProjectLoadDiagnostic {
    const { packages, dependencyEdges, representativeCycle } = component
    const members = packages.map(({ id, name }) => `${name} (${id})`).join(', ')
    const edges = dependencyEdges.map((edge) => `${edge.packageId} -> ${edge.dependencyPackageId}`).join(', ')
    const names = representativeCycle.packageNames.join(' -> ')
    const ids = representativeCycle.packageIds.join(' -> ')
    const message =
      `Circular dependency detected among ${members}. Dependencies: ${edges}. ` +
      `Example cycle: ${names} (IDs: ${ids})`
    // The localized text receives just the names of the example cycle; the ids and the list of
    // edges are in the English message alone.
    return localized('circular_dependency', paths, message, 'circularDependency', {
      cycle: representativeCycle.packageNames.join(' → '),
    })
  },

  /** `origin` tells whether the package was read from its folder or built from a script. */
  selfDependency(manifest: string, packageId: string, origin: 'manifest' | 'dsl'): ProjectLoadDiagnostic {
    // The advice depends on the origin, as a package built from a script is corrected in that
    // script and not in its package.json. Both origins share one localized text, which gets the
    // manifest in either case.
    const message =
      origin === 'manifest'
        ? `The package "${packageId}" (${manifest}) lists itself in its dependencies, and a package cannot depend on ` +
          `itself. Remove "${packageId}" from the "dependencies" field of its package.json.`
        : `The package "${packageId}" lists itself in its dependencies, and a package cannot depend on itself. ` +
          `Remove the dependency on "${packageId}" from the package's DSL (dsl/index.ts).`
    return localized('self_dependency', [manifest], message, 'selfDependency', { packageId, manifest })
  },

  dependencyNotFound(manifest: string, packageId: string): ProjectLoadDiagnostic {
    const message =
      `Dependency package not found: "${packageId}", a dependency of the package in ${manifest}, is not in this ` +
      `project. Add "${packageId}" to the project, remove the dependency, or prefix an npm spec as ` +
      '"npm:<package>@<range>".'
    return localized('dependency_not_found', [manifest], message, 'dependencyNotFound', { packageId, manifest })
  },

  varnVersionUnsupported(given: {
    readonly path: string
    readonly packageId: string
    readonly required: string
    readonly running: string
  }): ProjectLoadDiagnostic {
    // `path` is split off because it belongs in `paths`; what remains, `packageId`, `required` and
    // `running`, becomes the params of the text.
    const { path, ...params } = given
    const message =
      `Package ${params.packageId} needs ${APP_NAME} ${params.required} or later; this is ${APP_NAME} ` +
      `${params.running}. Update ${APP_NAME} to use the package.`
    return localized('varn_version_unsupported', [path], message, 'varnVersionUnsupported', params)
  },

  unnamedPackageId(manifest: string, packageId: string): ProjectLoadDiagnostic {
    const message =
      `The package "${packageId}" (${manifest}) has an ID with no letter, digit or "_" to name its folder after, so ` +
      'a save writes it into the packages folder itself, where the next open does not read it. Before saving, in ' +
      'Varn change its ID with "Change package ID" under "Overview" in the tree, to one that contains a letter, a ' +
      'digit or "_".'
    return localized('unnamed_package_id', [manifest], message, 'unnamedPackageId', { packageId, manifest })
  },

  /** Entries of the packages folder that belong to no package; `names` are those that a message shows. */
  strayEntries(directory: string, strayPaths: readonly string[], names: readonly string[]): ProjectLoadDiagnostic {
    const entries = names.slice(0, MAX_SHOWN_STRAYS).join(', ')
    // With 12 names this is 2, and the text ends its list with "and 2 more". With 10 or fewer it
    // is 0, which selects the plain list and the key without truncation.
    const more = Math.max(0, names.length - MAX_SHOWN_STRAYS)
    const list = more === 0 ? entries : `${entries} and ${more} more`
    // Goes by the number of all names, so one entry "is" and two "are" not part of the project.
    const [verb, pronoun] = names.length === 1 ? ['is', 'it'] : ['are', 'them']
    const message =
      `${list} ${verb} not part of the project and will be removed on the next save; ` +
      `move ${pronoun} outside packages/ to keep ${pronoun}.`
    // `paths` holds the folder and all stray paths, also those beyond the limit, so nothing is
    // lost with the shortened text. `count` and `more` are passed in both cases, `more` then being
    // "0" if no name was cut.
    return localized(
      'stray_entries',
      [directory, ...strayPaths],
      message,
      more === 0 ? 'strayEntries' : 'strayEntriesTruncated',
      { entries, count: String(names.length), more: String(more), directory },
    )
  },

  /** The judge of an interrupted save words what it left behind and what to do. */
  interruptedSave: worded('interrupted_save'),
  lockUnavailable: worded('lock_unavailable'),

  // Its text lies under `project.open`, outside the prefix that `localized` adds, so the key is
  // written out in full.
  projectMissing: (path: string): ProjectLoadDiagnostic => ({
    kind: 'project_missing',
    paths: [path],
    message: `Project directory is missing: ${path}`,
    localization: { messageKey: 'validation:adapters.project.open.directoryMissing', params: { path } },
  }),

  localDependencyRefused(path: string, packageId: string): ProjectLoadDiagnostic {
    const message = `The project was not opened, because reading the package "${packageId}" from ${path} was not allowed`
    return localized('local_dependency_refused', [path], message, 'localDependencyRefused', { packageId, path })
  },

  /** The outcome of the load stands. */
  lockNotReleased(lockFile: string, cause: string, outcome: 'loaded' | 'failed'): ProjectLoadDiagnostic {
    // The cause appears only in this English sentence; the localized text is given the lock file
    // alone.
    const message =
      'The project lock could not be released after reading; saving and loading will report the project as busy ' +
      `until the lock file is deleted (${cause})`
    // The English sentence is the same for both outcomes, but the localized text has one version
    // for a project that was loaded and one for a load that failed.
    const key = outcome === 'loaded' ? 'loadLockNotReleased' : 'loadLockNotReleasedAfterFailure'
    return localized('lock_not_released', [lockFile], message, key, { lockFile })
  },

  lockFileUnreadable(lockFile: string, cause: string): ProjectLoadDiagnostic {
    const message =
      `${lockFile} could not be read (${cause}), so the project was not opened. Check that the file and its folder ` +
      'can be read, then open the project again.'
    return localized('lock_file_unreadable', [lockFile], message, 'lockFileUnreadable', { lockFile, cause })
  },

  /** `entry` names the entry in the lock file, `value` is what stands there for a package id. */
  invalidLockEntry(lockFile: string, entry: string, value: string): ProjectLoadDiagnostic {
    // `value` is a plain string and not a `PackageId`, because the entry is reported for the very
    // reason that it holds no valid id.
    const message =
      `The entry ${entry} of ${lockFile} has the package ID "${value}", which is not a package ID, so it matches no ` +
      `dependency of the project. It was left out, and the next save drops it from ${lockFile}. If it was to pin a ` +
      `dependency, correct its "packageId" in ${lockFile} before saving.`
    return localized('invalid_lock_entry', [lockFile], message, 'lockEntryInvalidPackageId', { lockFile, entry, value })
  },

  /** `pinned` is the release that was loaded, as in "acme/items@4f2a". */
  unpinnedDependency(path: string, params: UnpinnedDependency): ProjectLoadDiagnostic {
    const { packageId, pinned, dependedBy } = params
    const message =
      `Remote dependency package "${packageId}" has no pinned version in project-lock.json, so the newest version ` +
      `(${pinned}) was loaded. Saving the project pins it in project-lock.json (depended on by "${dependedBy}").`
    // The spread brings the kind, the message and the text; `dependencyFailure` is added on top,
    // although the package was loaded, to mark that it was not taken as declared.
    return {
      ...localized('unpinned_dependency', [path], message, 'remoteDependency.unpinnedResolved', params),
      dependencyFailure: { source: 'remote', kind: 'unpinnedResolved' },
    }
  },

  // Takes the finished English sentence from the caller, whereas `remoteDependencyUnavailable`
  // puts its own together from the parts.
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
    // Each id gets its own quotes for the English sentence, so `shop` and `event` become `"shop",
    // "event"`. The params below join the same ids without quotes.
    const dependents = declarers.map((id) => `"${id}"`).join(', ')
    const message = `Remote dependency package "${packageId}" could not be loaded: ${reason} (depended on by ${dependents})`
    // `packageId` and `declarers` come after the spread, so they win over params of the same name
    // in `failure`.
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
 * Returns a maker tied to one kind. The type parameter carries the exact kind through, so the
 * result fits the `PlainKind` variant of the union.
 */
function plain<Kind extends PlainKind>(kind: Kind) {
  // Without `text` the diagnostic has no `localization` field at all, and the English message is
  // all there is to show.
  return (paths: Paths, message: string, text?: LoadText): ProjectLoadDiagnostic =>
    text === undefined ? { kind, paths, message } : localized(kind, paths, message, text.key, text.params)
}

/**
 * For kinds whose caller already holds the complete localization; its key is taken as it is, with
 * no prefix added.
 */
function worded(kind: LocalizedKind) {
  return (paths: Paths, message: string, localization: MessageLocalization): ProjectLoadDiagnostic => ({
    kind,
    paths,
    message,
    localization,
  })
}

/**
 * The return type keeps the exact kind and a required localization. That lets a result be returned
 * as it is, or be spread and extended with `cause`, `restore` or `dependencyFailure` where its
 * variant asks for one.
 */
const localized = <Kind extends LoadFailureKind>(
  kind: Kind,
  paths: Paths,
  message: string,
  key: LoadText['key'],
  params: LoadText['params'],
): Problem<Kind> & { readonly localization: MessageLocalization } => ({
  kind,
  paths,
  message,
  localization: { messageKey: `validation:adapters.project.load.${key}`, params },
})
