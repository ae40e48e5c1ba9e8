/** Examples that a game programmer copies. Each is left out where it would not compile as it stands. */
import { toCamelCase } from '#codegen/csharp-text/identifiers.ts'
import { CANCELLATION_PARAMETER, KVX_PARAMETER, SESSION_PARAMETER } from '#codegen/csharp-text/signatures.ts'
import {
  binderSurfaceNames,
  collectionAxisMethodNames,
  handlerSurfaceNames,
} from '#codegen/csharp-text/surface-names.ts'
import { parentScopesOf } from '#codegen/templates/records/binder.ts'
import { LocalNames, planGeneratedMethodUsage, type UsageArgument } from './parameters.ts'
import { type GeneratedUsageContext, hasIdentitySurface } from './usage-context.ts'

export type UsageSnippet =
  | { readonly id: 'single' | 'collection'; readonly code: string }
  /** The component is named in the steps for the Inspector, too. */
  | { readonly id: 'unity'; readonly code: string; readonly listHandlerTypeName: string }

export const usageSnippets = (context: GeneratedUsageContext): readonly UsageSnippet[] =>
  [buildSingleSnippet(context), buildCollectionSnippet(context), buildUnitySnippet(context)].filter(
    (snippet) => snippet !== undefined,
  )

const CALLER_NAMES = ['kvx', 'session', 'Debug']

const declarationsOf = (usage: readonly UsageArgument[]): readonly string[] =>
  usage.flatMap(({ declaration }) => declaration ?? [])

const argumentsOf = (usage: readonly UsageArgument[]): string => usage.map(({ argument }) => argument).join(', ')

/** How one row is opened by its id. */
function buildSingleSnippet(context: GeneratedUsageContext): UsageSnippet | undefined {
  const { binder } = context.binder.files
  // Whoever opens it has to select a parent row first.
  if (!hasIdentitySurface(context) || parentScopesOf(binder).length > 0) return undefined
  const { typeName } = binder
  const locals = new LocalNames(CALLER_NAMES)
  const row = locals.take(toCamelCase(typeName), 'Row')
  const usage = planGeneratedMethodUsage(binder.createAsyncParameters, context, locals)
  if (usage === undefined) return undefined
  const declarations = declarationsOf(usage)
  return {
    id: 'single',
    code: [
      `// Fetch one ${typeName} by id and subscribe to changes.`,
      ...(declarations.length === 0 ? [''] : declarations),
      `var ${row} = await ${binderSurfaceNames(typeName).binder}.CreateAsync(${argumentsOf(usage)});`,
      '',
      `// ${row}.{Property} reads the current value.`,
      `Debug.Log($"${typeName}: {${row}.Id}");`,
      '',
      `${row}.Subscribe(onChange: () =>`,
      '{',
      '    // Runs whenever the server-side value changes.',
      '});',
      '',
      `// Keep ${row} in a field and dispose it when the subscriber is destroyed:`,
      `// ${row}.Dispose();`,
    ].join('\n'),
  }
}

/** How all rows are read: by the first list, or from assets where there is none. */
function buildCollectionSnippet(context: GeneratedUsageContext): UsageSnippet | undefined {
  const { binder, collection } = context.binder.files
  if (collection === undefined || !hasIdentitySurface(context) || !context.roles.has('binderCollection')) {
    return undefined
  }
  const { typeName } = binder
  const [section] = collection.sections
  const names = section && collectionAxisMethodNames(section.side, section.qualifier)
  if (names === undefined && collection.overlayMount?.kind !== 'mountable') return undefined
  const method = names?.create ?? 'CreateFromOverlayAsync'
  const locals = new LocalNames(CALLER_NAMES)
  const rows = locals.take(`${toCamelCase(typeName)}s`, 'Collection')
  const row = locals.take(toCamelCase(typeName), 'Row')
  const parameters = [KVX_PARAMETER, SESSION_PARAMETER, ...collection.constructorParameters, CANCELLATION_PARAMETER]
  const usage = planGeneratedMethodUsage(parameters, context, locals)
  if (usage === undefined) return undefined
  const declarations = declarationsOf(usage)
  return {
    id: 'collection',
    code: [
      `// Read ${typeName} rows using ${method}.`,
      ...declarations,
      '',
      `var ${rows} = await ${binderSurfaceNames(typeName).collection}.${method}(${argumentsOf(usage)});`,
      '',
      `foreach (var ${row} in ${rows})`,
      '{',
      `    Debug.Log($"${typeName}: {${row}.Id}");`,
      '}',
      '',
      `${rows}.ItemAdded += ${row} => { /* a new row appeared */ };`,
      `${rows}.ItemRemoved += ${row} => { /* a row disappeared */ };`,
      '',
      // Assets do not change while the game runs.
      ...(names === undefined ? [] : [`${rows}.${names.subscribe}();`, '']),
      `// Keep ${rows} in a field and dispose it when the subscriber is destroyed:`,
      `// ${rows}.Dispose();`,
    ].join('\n'),
  }
}

/** How a script joins in with the component that shows a list by itself. */
function buildUnitySnippet(context: GeneratedUsageContext): UsageSnippet | undefined {
  const { typeName } = context.binder.files.binder
  const hasFiles = (['handlerBase', 'listHandler', 'listItemHandler'] as const).every((role) => context.roles.has(role))
  if (!hasFiles || !hasIdentitySurface(context) || !loadsByItself(context)) return undefined
  const locals = new LocalNames(CALLER_NAMES)
  const handler = locals.take('listHandler', 'Component')
  const row = locals.take(toCamelCase(typeName), 'Row')
  const { listHandler: listHandlerTypeName } = handlerSurfaceNames(typeName)
  return {
    id: 'unity',
    listHandlerTypeName,
    code: [
      '// The list handler (see the Inspector steps) loads and keeps its rows in',
      '// sync automatically -- no code required for the basic case. Hook into it',
      '// from script only if you need custom logic:',
      `var ${handler} = GetComponent<${listHandlerTypeName}>();`,
      `${handler}.ItemAdded += ${row} =>`,
      '{',
      `    Debug.Log($"Row added: {${row}.Id}");`,
      '};',
      `${handler}.ListChanged += () =>`,
      '{',
      `    Debug.Log($"Row count: {${handler}.Binders.Count}");`,
      '};',
    ].join('\n'),
  }
}

/** Nobody has to fill a field, choose a list or hand over a row first. */
const loadsByItself = ({ binder, scripts }: GeneratedUsageContext): boolean =>
  scripts.handlers.some(
    (task) =>
      task.template === 'listHandler' &&
      task.record.typeName === binder.files.binder.typeName &&
      task.record.axes.length === 1 &&
      task.record.fields.length === 0 &&
      task.record.parentScopes.length === 0,
  )
