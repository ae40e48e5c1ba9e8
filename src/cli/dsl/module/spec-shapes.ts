import type { BuildError } from '#cli/dsl/records/build-error.ts'
import { about } from '#cli/dsl/records/definition-places.ts'
import { isPlainObject, jsonValueTypeName } from '#core/values/json/json-kind.ts'

/** What was found in the specs of a script. */
export type SpecReport = {
  readonly errors: BuildError[]
  /** False when something has a form that the build cannot read at all. */
  isReadable: boolean
  /** Definitions stand in several places, and may lead back to themselves. */
  readonly seen: Set<unknown>
}

/** Looks at one value of a spec; the path is what people read. */
export type Shape = (value: unknown, path: string, report: SpecReport) => void

type Fields = Readonly<Record<string, unknown>>

const told = (path: string, message: string, report: SpecReport): void =>
  void report.errors.push({ kind: 'schemaValidation', path, message })

function refuse(value: unknown, expected: string, path: string, report: SpecReport): void {
  report.isReadable = false
  const found = typeof value === 'function' ? 'function' : jsonValueTypeName(value)
  told(path, value === undefined ? `is missing: ${expected} belongs here` : `must be ${expected}, not ${found}`, report)
}

const that =
  (expected: string, isFitting: (value: unknown) => boolean): Shape =>
  (value, path, report) => {
    if (!isFitting(value)) refuse(value, expected, path, report)
  }

/** Whatever the build itself judges. */
export const anything: Shape = () => {}
export const text = that('text', (value) => typeof value === 'string')
export const flag = that('true or false', (value) => typeof value === 'boolean')
export const fields = that('an object', isPlainObject)

export const oneOf = (...texts: readonly string[]): Shape =>
  that(`one of ${texts.map((known) => JSON.stringify(known)).join(', ')}`, (value) =>
    texts.some((known) => known === value),
  )

export const optional =
  (shape: Shape): Shape =>
  (value, path, report) => {
    if (value !== undefined) shape(value, path, report)
  }

export const listOf =
  (shape: Shape): Shape =>
  (value, path, report) => {
    if (!Array.isArray(value)) return refuse(value, 'a list', path, report)
    for (const [index, element] of value.entries()) shape(element, `${path}[${index}]`, report)
  }

/** An object whose keys the script chooses. Absent members are as good as not written. */
export const mapOf =
  (shape: Shape): Shape =>
  (value, path, report) => {
    if (!isPlainObject(value)) return refuse(value, 'an object', path, report)
    for (const [name, member] of Object.entries(value)) {
      if (member !== undefined) shape(member, `${path}.${name}`, report)
    }
  }

export type MemberShapes<Spec> = { readonly [Name in keyof Spec]-?: Shape }

/** An object that has these members and no others: a misspelt one would be ignored in silence. */
export const membersOf =
  <Spec>(shapes: MemberShapes<Spec>): Shape =>
  (value, path, report) => {
    if (!isPlainObject(value)) return refuse(value, 'an object', path, report)
    readMembers(value, new Map(Object.entries<Shape>(shapes)), path, report)
  }

function readMembers(value: Fields, shapes: ReadonlyMap<string, Shape>, path: string, report: SpecReport): void {
  for (const name of Object.keys(value)) {
    if (!shapes.has(name))
      told(`${path}.${name}`, `is no member here; there are ${[...shapes.keys()].join(', ')}`, report)
  }
  for (const [name, shape] of shapes) shape(value[name], `${path}.${name}`, report)
}

type ShapesByKind<Spec extends { readonly kind: string }> = {
  readonly [Kind in Spec['kind']]: MemberShapes<Omit<Extract<Spec, { readonly kind: Kind }>, 'kind'>>
}

/** An object with other members for each `kind`. */
export function taggedMembersOf<Spec extends { readonly kind: string }>(
  expected: string,
  shapesByKind: ShapesByKind<Spec>,
): Shape {
  const byKind = new Map(
    Object.entries<Readonly<Record<string, Shape>>>(shapesByKind).map(([kind, shapes]) => [
      kind,
      new Map([['kind', text], ...Object.entries(shapes)]),
    ]),
  )
  return (value, path, report) => {
    const shapes = isPlainObject(value) && typeof value.kind === 'string' ? byKind.get(value.kind) : undefined
    if (shapes === undefined || !isPlainObject(value)) return refuse(value, expected, path, report)
    readMembers(value, shapes, path, report)
  }
}

/** Looks at each object once, wherever it stands. */
export const once =
  (shape: Shape): Shape =>
  (value, path, report) => {
    if (report.seen.has(value)) return
    report.seen.add(value)
    about(report.errors, value, () => shape(value, path, report))
  }

/** For recursive forms, whose parts are defined further below. */
export const later =
  (shape: () => Shape): Shape =>
  (value, path, report) =>
    shape()(value, path, report)

export const refuseAs =
  (expected: string): Shape =>
  (value, path, report) =>
    refuse(value, expected, path, report)
