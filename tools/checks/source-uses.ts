import { type ESTree, parseSync, Visitor } from 'vite'

export type SourceImport = { readonly specifier: string; readonly line: number; readonly reExport: boolean }

/** What a source file takes from elsewhere. */
type SourceUses = {
  readonly imports: readonly SourceImport[]
  /** Lines that ask what time it is. */
  readonly clockReads: readonly number[]
}

/** Only the syntax tree shows these; most files do without. */
const NEEDS_TREE = /\bimport\s*\(|import\.meta\.glob|\bDate\b/

/** Reads a TypeScript file, `import type`, types imported in place, dynamic imports and globs of modules included. */
export function readSourceUses(file: string, text: string): SourceUses {
  const source = parseSync(file, text)
  const imports: SourceImport[] = []
  const clockReads: number[] = []
  const lineOf = ({ start }: { start: number }): number => text.slice(0, start).split('\n').length
  const add = (node: { start: number }, specifier: string, reExport = false): void => {
    imports.push({ specifier, line: lineOf(node), reExport })
  }

  const { staticImports, staticExports } = source.module
  for (const found of staticImports) add(found, found.moduleRequest.value)
  // An import that is exported again by its name has the module of the import here.
  for (const { entries } of staticExports) {
    for (const entry of entries) if (entry.moduleRequest !== null) add(entry, entry.moduleRequest.value, true)
  }
  if (!NEEDS_TREE.test(text)) return { imports, clockReads }

  const readClock = (node: { start: number }): void => void clockReads.push(lineOf(node))
  new Visitor({
    TSImportType: (node) => add(node, node.source.value),
    ImportExpression: (node) => {
      for (const specifier of textsIn(node.source)) add(node, specifier)
    },
    CallExpression(node) {
      if (isDate(node.callee)) readClock(node)
      if (text.slice(node.callee.start, node.callee.end) !== 'import.meta.glob') return
      for (const pattern of textsIn(node.arguments[0])) if (!pattern.startsWith('!')) add(node, pattern)
    },
    NewExpression(node) {
      if (isDate(node.callee) && node.arguments.length === 0) readClock(node)
    },
    MemberExpression(node) {
      if (isDate(node.object) && text.slice(node.property.start, node.property.end) === 'now') readClock(node)
    },
    VariableDeclarator(node) {
      if (isDate(node.init)) readClock(node)
    },
  }).visit(source.program)
  return { imports, clockReads }
}

const isDate = (node: ESTree.Node | null): boolean => node?.type === 'Identifier' && node.name === 'Date'

/** The text of a literal, or those of a list. */
function textsIn(node: ESTree.Node | null | undefined): string[] {
  if (node?.type === 'ArrayExpression') return node.elements.flatMap(textsIn)
  return node?.type === 'Literal' && typeof node.value === 'string' ? [node.value] : []
}
