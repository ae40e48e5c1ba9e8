/*
 * Reads the file of recurring texts into one lookup map per section. Lines are grouped twice,
 * first under `[section]` headings and then under entries whose `>` lines are details. Faults go
 * to `report` and do not stop the reading, so one run shows them together.
 */
import type { Report } from './problem.ts'
import { byName, describedBy, groupLines, readSourceLines, reportStrayLines, type SharedText } from './source-lines.ts'

/**
 * The type `Section` and the check of headings both follow from this list. A new section also
 * needs its line in the returned object.
 */
const SECTIONS = ['models', 'fields', 'properties', 'parameters', 'values', 'names'] as const

type Section = (typeof SECTIONS)[number]

/**
 * Texts that recur in several services, by what bears them; `fields` are both properties and parameters. `names` are
 * texts that are the same in every language.
 */
export type CommonTexts = Readonly<Record<Section, ReadonlyMap<string, SharedText>>>

export function readCommonTexts(text: string, file: string, report: Report): CommonTexts {
  const { before, groups } = groupLines(readSourceLines(text, file, report), ({ head }) => head.startsWith('['))
  reportStrayLines(before, report)
  const sections = new Map<string, ReadonlyMap<string, SharedText>>()
  for (const [{ at, head }, ...lines] of groups) {
    // The lines of an unknown section are still read, so their own faults are reported too.
    if (!SECTIONS.some((section) => head === `[${section}]`)) report(at, `there is no section ${head}`)
    const entries = groupLines(lines, (line) => line.head !== '>')
    reportStrayLines(entries.before, report)
    const texts = entries.groups.map(([line, ...details]) => ({ name: line.head, ...describedBy(line, details) }))
    sections.set(head, byName(texts, report))
  }
  // A section that the file lacks becomes an empty map, so callers need no check.
  const section = (name: Section): ReadonlyMap<string, SharedText> => sections.get(`[${name}]`) ?? new Map()
  return {
    models: section('models'),
    fields: section('fields'),
    properties: section('properties'),
    parameters: section('parameters'),
    values: section('values'),
    names: section('names'),
  }
}
