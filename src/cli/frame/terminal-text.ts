/** One entry of a list. Its further lines stand deeper, so that none passes for an entry of its own. */
export function entryText(text: string, indent = ''): string {
  return indent + text.replaceAll('\n', `\n${indent}  `)
}
