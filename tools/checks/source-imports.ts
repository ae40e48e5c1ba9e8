export type SourceImport = { readonly specifier: string; readonly line: number; readonly reExport: boolean }

/**
 * Import lines of a formatted TypeScript file, `import type`, dynamic imports and globs of modules included.
 * The formatter starts each statement at the beginning of a line and quotes specifiers singly.
 */
const STATEMENT =
  /^(?:(import)(?: type)? [\w$*{},\s]*?from '([^']+)'|(export)(?: type)? (?:\*(?: as \w+)?|\{[^}]*\}) from '([^']+)'|import '([^']+)')/gm
const EXPRESSION = /\b(?:import|import\.meta\.glob(?:<[^>]*>)?)\(\s*(?:\/\*[^*]*\*\/\s*)?'([^']+)'/g

export function sourceImports(text: string): readonly SourceImport[] {
  const imports: SourceImport[] = []
  const add = (specifier: string | undefined, index: number, reExport: boolean): void => {
    if (specifier === undefined) return
    imports.push({ specifier, line: text.slice(0, index).split('\n').length, reExport })
  }
  for (const match of text.matchAll(STATEMENT)) {
    add(match[2] ?? match[4] ?? match[5], match.index, match[3] !== undefined)
  }
  for (const match of text.matchAll(EXPRESSION)) add(match[1], match.index, false)
  return imports
}
