/*
 * Searches the feature catalog and prints, for each match, what it is and how to install it. The
 * catalog is fetched through a small client, grouped by role, filtered by the given words and
 * turned into plain entries. The same entries serve as the data of the outcome and as the source
 * of the printed lines, so the two agree. A catalog that cannot be used becomes a failure with its
 * reason, whereas a search that matches nothing is still a success.
 */
import { CliFailure, type CliOutcome } from '#cli/frame/cli-result.ts'
import { shellWord } from '#cli/frame/shell-word.ts'
import {
  type Feature,
  FeatureCatalog,
  type FeatureCatalogFailure,
  type TextsByLanguage,
} from '#core/editing/packages/feature-catalog.ts'
import type { FeatureInstallSource } from '#core/editing/packages/feature-sources.ts'
import { translateEnglish } from '#core/messages/english.ts'
import { APP_NAME, APP_VERSION } from '#core/values/app-identity.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { featuresDirIn, readFeatureCatalog } from '#host/packages/feature-catalog-file.ts'

/**
 * The command depends on this shape alone, so it does not need to know where the catalog comes
 * from.
 */
type FeatureCatalogClient = {
  readonly fetchFeatureCatalog: () => Promise<Result<FeatureCatalog, FeatureCatalogFailure>>
}

/** A feature as the search shows it. */
type SearchEntry = {
  readonly id: PackageId
  readonly category: string
  readonly name: string
  readonly description: string
  /** Features that are installed with it. */
  readonly dependsOn: readonly PackageId[]
  /** Arguments of "package add" that install it; only the window installs what ships with the program. */
  readonly add?: readonly string[]
  /** The release that it needs, when this one is older. */
  readonly requiresVarn?: string
}

/** The features that ship with the program, and what their catalog says of others. */
export const shippedFeatures = (applicationRoot: string): FeatureCatalogClient => ({
  // The file is read when the function is called, not when the client is made, so a later fetch
  // sees a changed catalog.
  fetchFeatureCatalog: async () => FeatureCatalog.read(readFeatureCatalog(featuresDirIn(applicationRoot))),
})

/** Lists the features that match all words; without words, all of them. */
export async function packageSearchCommand(
  words: readonly string[],
  client: FeatureCatalogClient,
): Promise<CliOutcome> {
  const fetched = await client.fetchFeatureCatalog()
  if (fetched.kind === 'failure') return Result.failure(catalogUnavailable(fetched.error))
  const catalog = fetched.value
  // Grouping comes before filtering, so matches stay together by category even when the catalog
  // mixes them: items, shop, quests with roles core, economy, core is listed as items, quests,
  // shop.
  const packages = [...FeatureCatalog.groupByRole(catalog).values()]
    .flat()
    .filter((feature) => words.every((word) => matches(feature, word)))
    .map((feature) => entryOf(feature, catalog))
  const message = `No package matches ${words.join(' ')}; run package search without words to list every package`
  // No match is an info message and not a failure, so the exit status stays 0. The message is
  // withheld when no words were given, because its advice is to search without words.
  return Result.success({
    data: { packages },
    lines: packages.flatMap(formatSearchEntry),
    diagnostics: packages.length === 0 && words.length > 0 ? [{ severity: 'info', message }] : [],
  })
}

function catalogUnavailable(failure: FeatureCatalogFailure): CliFailure {
  // The kind picks the translated reason and the remaining fields fill its placeholders. A new
  // kind therefore needs a translation under this key.
  const { kind, ...params } = failure
  const message = [
    translateEnglish('pages:simple.catalog.loadFailed'),
    translateEnglish(`pages:simple.catalog.loadFailedReason.${kind}`, params),
    'Run package search again; package add --github <owner>/<repo>/<subdirectory> installs a package whose location ' +
      'you know.',
  ].join(' ')
  return CliFailure.operation('CLI_PACKAGE_CATALOG_UNAVAILABLE', message, { ...failure })
}

/** In any language: people search in their own. */
function matches({ id, role, label, description }: Feature, word: string): boolean {
  const texts = [id, role, ...Object.values(label), ...Object.values(description)]
  // A word matches as part of a text, ignoring case, so "CORE" finds the role "core". Different
  // words may match in different texts of the same feature.
  return texts.some((text) => text.toLowerCase().includes(word.toLowerCase()))
}

/**
 * The whole feature list is needed beside the feature itself, since its dependencies and the
 * version it needs are looked up there.
 */
function entryOf({ id, role, label, description, installSource }: Feature, { features }: FeatureCatalog): SearchEntry {
  const add = addArguments(installSource)
  const requiresVarn = FeatureCatalog.varnShortfall(features, id, APP_VERSION)
  return {
    id,
    category: role,
    name: englishText(label),
    description: englishText(description),
    dependsOn: FeatureCatalog.resolveDependencyClosure(features, id),
    ...(add && { add }),
    ...(requiresVarn !== undefined && { requiresVarn }),
  }
}

/**
 * Falls back to the first language present, and then to an empty string, so a feature without
 * English text still gets a line.
 */
const englishText = (texts: TextsByLanguage): string => texts.en ?? Object.values(texts)[0] ?? ''

/**
 * Returns undefined for a bundled feature, which the printed entry turns into a pointer to Simple
 * mode.
 */
function addArguments(install: FeatureInstallSource): readonly string[] | undefined {
  if (install.kind === 'bundled') return undefined
  const { source, versionRange } = install
  const range = versionRange === undefined ? [] : ['--version-range', versionRange]
  if (source.kind === 'npm') return ['--npm', source.packageName, ...range]
  const { owner, repo, subdirectory, commitSha } = source
  // Owner "acme", repo "features" and subdirectory "quests" become "acme/features/quests". Without
  // a subdirectory the place ends after the repo, with no trailing slash, which package add would
  // refuse.
  const place = [owner, repo, ...(subdirectory === undefined ? [] : [subdirectory])].join('/')
  return ['--github', place, ...(commitSha === undefined ? [] : ['--commit', commitSha]), ...range]
}

/**
 * Lines after the first are indented and appear only when they have something to say, except the
 * install line, which closes each entry. The words of the command are quoted one by one here,
 * while the entry's data keeps them unquoted.
 */
const formatSearchEntry = (entry: SearchEntry): readonly string[] => [
  `${entry.id} (${entry.category}) ${entry.name}: ${entry.description}`,
  ...(entry.dependsOn.length === 0 ? [] : [`  also installs: ${entry.dependsOn.join(', ')}`]),
  ...(entry.requiresVarn === undefined ? [] : [`  needs ${APP_NAME} ${entry.requiresVarn} or later`]),
  entry.add === undefined
    ? `  install it in ${APP_NAME}'s Simple mode`
    : `  package add ${entry.add.map((word) => shellWord(word)).join(' ')}`,
]
