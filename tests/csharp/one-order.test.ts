/** Designers arrange rows in their tables, and the lists of the game keep that order on every device. */
import { serializeCSharpStringLiteral } from '#codegen/csharp-text/literals.ts'
import { each } from '#codegen/csharp-text/text-blocks.ts'
import { DiagnosticIndex } from '#core/editing/grid/diagnostic-index.ts'
import { resolveGridEditingContext } from '#core/editing/grid/planning/editing-context.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { EditedRows } from '#fixtures/grid-edits.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { orderGridDisplayRows } from '#ui/pages/master-data-grid/rows/display-order.ts'
import { testGames } from './game-tests.ts'
import { plannedGame } from './planned-games.ts'

/** By the type that is sorted so. */
const SORTS = {
  ById: { key: null, direction: 'asc' },
  ByIdDown: { key: null, direction: 'desc' },
  ByTitle: { key: 'prop_title', direction: 'asc' },
  ByTitleDown: { key: 'prop_title', direction: 'desc' },
  ByPlace: { key: 'prop_place', direction: 'asc' },
  ByAmountDown: { key: 'prop_amount', direction: 'desc' },
}

const inAssets = (type: string) => ({ type, requirement: { kind: 'always' }, bindingHint: 'assetDelivery' })
const rows = {
  'quest-1': { title: 'Wave 10', place: 'stage10', amount: 5 },
  'quest-2': { title: 'Wave 9', place: 'stage2', amount: 10 },
  'quest-10': { title: 'wave 9', place: 'stage2', amount: -1 },
  quest: { title: 'Ilk', place: 'stage10', amount: 10 },
  'Quest-3': { title: 'ılık', place: 'stage2', amount: 0 },
  'iris-20270102030405060': { title: 'İzmir 2', place: 'stage2', amount: 2 },
  'iris-9': { title: 'igloo', place: 'stage10', amount: 1 },
  'a-b': { title: 'Wave 10 b', place: 'stage2', amount: 3 },
  ab: { title: 'Wave 100', place: 'stage10', amount: 4 },
}

const names = Object.keys(SORTS)
const project = buildProject(
  {
    game: {
      types: Object.fromEntries(
        Object.entries(SORTS).map(([name, sort]) => [
          name,
          {
            sort,
            properties: {
              title: inAssets('string'),
              place: inAssets('enum stage10 stage2'),
              amount: inAssets('int32'),
            },
          },
        ]),
      ),
      rows: Object.fromEntries(names.map((name) => [name, rows])),
    },
  },
  'Game',
)

function idsInTable(name: string): string {
  const { type, packageId } = new EditedRows(`game.${name}`, 'game')
  const { pkg } = requirePackage(project, packageId)
  const context = resolveGridEditingContext({
    project,
    editPkg: pkg,
    definitionSource: { kind: 'editPackage' },
    urlDomainTypeId: type.domainTypeId,
  })
  if (context.kind === 'unresolved') throw new Error(context.reason)
  const table = orderGridDisplayRows({
    rows: context.rows,
    changes: pkg.overlayInstances.getByType(type),
    sort: context.view.sort,
    diagnostics: new DiagnosticIndex([]),
    pendingInsertions: [],
  })
  return table.rows.map(({ id }) => id).join(' ')
}

const comparisons = each(names, (name) => {
  const list = `await global::Game.${name}.${name}BinderCollection.CreateFromOverlayAsync(kvx, session)`
  return `        Check.Equal(${serializeCSharpStringLiteral(idsInTable(name))}, string.Join(" ", (${list}).Select(row => row.Id)), "the order of the table: ${name}");\n`
})

await testGames({
  'lists and tables': () => {
    const game = plannedGame(project)
    const [sdk = ''] = game.sdk
    const tables = `using System.Linq; using System.Threading.Tasks; using Kvx.Unity.Core;
static class Tables
{
    public static async Task Compare(KvxDomain kvx, IGameSession session)
    {
${comparisons}    }
}
`
    return { ...game, sdk: [sdk, tables], program: 'planned/Tables.cs' }
  },
})
