/** The name of the module that scripts import. */
export const DSL_MODULE_NAME = 'kvx-varn-dsl'

/** Versions of the type checker that the scaffold asks for. */
const DSL_CHECKER_RANGE = '~5.9.3'

const json = (value: unknown): string => `${JSON.stringify(value, null, 2)}\n`

export const DSL_TSCONFIG = json({
  compilerOptions: {
    target: 'ES2022',
    module: 'ESNext',
    moduleResolution: 'bundler',
    strict: true,
    noEmit: true,
    verbatimModuleSyntax: true,
    erasableSyntaxOnly: true,
    resolveJsonModule: true,
    allowImportingTsExtensions: true,
    types: [`${DSL_MODULE_NAME}/raw`],
  },
})

/** The folder of a project that holds its scripts. A save deletes what it finds among the packages. */
export const DSL_FOLDER = 'dsl'

export const DSL_ENTRY = 'index.ts'

/**
 * What editor and type checker need beside a script, by file name. The module is named by its folder: no registry has a
 * package of this name, and whoever took it could run code on the computers of users.
 */
export const SCAFFOLD_FILES: ReadonlyMap<string, string> = new Map([
  [
    'package.json',
    json({
      private: true,
      type: 'module',
      devDependencies: { [DSL_MODULE_NAME]: `file:${DSL_MODULE_NAME}`, typescript: DSL_CHECKER_RANGE },
    }),
  ],
  ['tsconfig.json', DSL_TSCONFIG],
  ['.gitignore', 'node_modules/\n'],
])

/** A script that builds as it stands. */
export const firstScript = (
  packageId: string,
): string => `import { defineDomainType, definePackage, Prop, row } from '${DSL_MODULE_NAME}'

const Item = defineDomainType('Item', {
  properties: {
    name: Prop.localizedString().required().assetDelivery(),
  },
})

export default definePackage({
  id: '${packageId}',
  version: '1.0.0',
  domainTypes: [Item],
  instances: [row(Item, 'gold', { name: { en: 'Gold' } })],
})
`
