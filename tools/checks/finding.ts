/** One refusal of a check: the file, the rule it breaks and the way out. */
export type Finding = {
  readonly file: string
  readonly line?: number
  readonly rule: string
  readonly wayOut: string
}

export function formatFinding({ file, line, rule, wayOut }: Finding): string {
  return `${file}${line === undefined ? '' : `:${line}`}: ${rule}\n    ${wayOut}`
}
