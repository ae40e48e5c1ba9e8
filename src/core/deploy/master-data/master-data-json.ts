/*
 * Builds the JSON of one master data root, element by element, while a warning log and a row trace
 * are filled alongside. Both logs are handed to the element build before the first element is
 * written, so they must be read only after the loop has ended. As a generator it passes on the
 * pauses of the element builds and returns its result at the end.
 */
import type { MasterDataFormat } from '#core/catalog/models/master-data-format.ts'
import { BuildWarningLog } from '#core/deploy/expansion/row-json/build-warning-log.ts'
import { ElementBuild } from '#core/deploy/master-data/elements/element-build.ts'
import { buildTopLevelElement } from '#core/deploy/master-data/elements/element-rows.ts'
import type { CapturedResourceScope } from '#core/deploy/reads/source-reads/root-scope.ts'
import { collectMasterDataChildDrops } from '#core/transforms/binding-checks/resources/array-elements.ts'
import type { StaticObject } from '#core/values/json/static-value.ts'
import type { KvxModelName } from '#core/values/names/catalog-names.ts'
import type { Steps } from '#core/values/steps.ts'
import type { AssemblyInput } from './assembly-input.ts'
import type { MasterDataBuildWarning } from './build-warnings.ts'
import { RowTraceLog } from './row-trace.ts'

/** The master data of a root as the backend takes it. */
export type MasterDataBuildResult = {
  readonly json: StaticObject
  readonly warnings: readonly MasterDataBuildWarning[]
  /** There is no row to send. */
  readonly isEmpty: boolean
  /** The backend's model that takes the whole. */
  readonly masterDataType: KvxModelName
}

type TracedMasterData = { readonly result: MasterDataBuildResult; readonly trace: RowTraceLog }

/** Writes the version of the format, then one list for each of its elements. */
export function* traceKvxMasterDataJson(
  input: AssemblyInput,
  { version, elements, masterDataModelName: masterDataType }: MasterDataFormat,
  root: CapturedResourceScope | undefined,
): Steps<TracedMasterData> {
  const warningLog = new BuildWarningLog<MasterDataBuildWarning>()
  const trace = new RowTraceLog()
  // The root is left out when there is none, instead of being passed as undefined.
  const build = ElementBuild.start(input, { warningLog, trace, ...(root === undefined ? {} : { root }) })
  // The pairs keep the order of the elements, which becomes the order of keys after the version.
  // Two elements with the same key would leave just the later list.
  const lists: (readonly [jsonKey: string, rows: readonly StaticObject[]])[] = []
  for (const element of elements) lists.push([element.jsonKey, yield* buildTopLevelElement(element, build)])
  const { resources, scope } = input
  const drops = collectMasterDataChildDrops(resources, scope.pkg.structure, scope.catalog)
  // The version does not count for emptiness: a format whose lists are all empty, or that has no
  // elements, is empty.
  return {
    result: {
      json: { version, ...Object.fromEntries(lists) },
      warnings: [...warningLog.items, ...drops],
      isEmpty: lists.every(([, rows]) => rows.length === 0),
      masterDataType,
    },
    trace,
  }
}
