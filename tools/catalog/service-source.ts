/*
 * Parses the text of one service into models, actions and shared texts, without checking whether
 * the names in it refer to anything. The lines are first grouped into entries, each entry is read
 * by the pattern that its head line matches, and its body is grouped once more into fields. A line
 * that fits nowhere goes to `report` with its place, and reading carries on, so one run shows many
 * mistakes. Maps keep the order of the source.
 */
import type { Report } from './problem.ts'
import {
  byName,
  type Described,
  describedBy,
  groupLines,
  type LineGroup,
  readSourceLines,
  reportStrayLines,
  type SharedText,
  type SourceLine,
  type WrittenText,
} from './source-lines.ts'

/** What the source says about one service, in its order. */
export type ServiceSource = {
  /**
   * Holds the included models among the service's own, at the place of their include line.
   */
  readonly models: ReadonlyMap<string, SourceModel>
  readonly actions: ReadonlyMap<string, SourceAction>
  /** For all properties and parameters of the service that have their name. */
  readonly sharedTexts: ReadonlyMap<string, SharedText>
}

/**
 * `kind` tells models from actions where code takes either as the owner of fields.
 */
export type SourceModel = Described & {
  readonly kind: 'model'
  readonly name: string
  readonly parent?: string
  readonly dataKind?: string
  readonly listable: boolean
  readonly masterData?: string
  readonly masterDataOptional: boolean
  readonly parentKeys: readonly SourceKey[]
  readonly keys: readonly SourceKey[]
  readonly fields: ReadonlyMap<string, SourceField>
}

export type SourceAction = Described & {
  readonly kind: 'action'
  readonly name: string
  readonly category: string
  /**
   * A bare name, as ACTION allows no service in front of it.
   */
  readonly model: string
  readonly fields: ReadonlyMap<string, SourceField>
}

export type SourceKey = {
  /**
   * The line of the list, shared by the keys that stand on it.
   */
  readonly at: string
  readonly externalName: string
  readonly fieldName: string
  readonly type: string
}

/** A property of a model or a parameter of an action. */
export type SourceField = Described & {
  readonly name: string
  readonly type: string
  readonly required: boolean
  readonly defaultValue?: string | number | boolean
  readonly zuqFormat?: string
  /** Whether the field holds the signed-in player, where that is said. */
  readonly me?: boolean
  /** An enumeration whose values nobody lists. */
  readonly takesAnyValue: boolean
  /**
   * The text between the backquotes, which names other fields of the same owner in braces, as in
   * {type}.
   */
  readonly condition?: string
  readonly values: ReadonlyMap<string, { readonly at: string; readonly label?: WrittenText }>
}

/**
 * Heads that open an entry: a model or action, a shared text, an include.
 */
const ENTRY = /^(\* |\.|include: )/
/**
 * Heads that belong to the line above them. Inside an entry, any other head counts as a field.
 */
const DETAIL = /^(>$|= |parentKeys: |keys: )/
const MODEL =
  /^\* (?<name>\w+)(?: in (?<parent>\w+))?(?: (?<dataKind>master|user))?(?<listable> listable)?(?: from (?<masterData>\w+)(?<optional>\?)?)?$/
/**
 * The colon in the name keeps actions and models apart, since MODEL accepts no colon there. "*
 * Stamina:Recover operation Stamina" is an action, "* Stamina in User user listable from
 * StaminaModel?" a model with the parent User, user data and an optional master data model.
 */
const ACTION = /^\* (?<name>\w+:\w+) (?<category>operation|verify|consume|acquire) (?<model>\w+)$/
const KEY = /^(?<externalName>\w+)(?:=(?<fieldName>\w+))?(?::(?<type>\S+))?$/
/**
 * One pattern in three pieces: the first has the ^, the last the $, and joining the sources would
 * drop any flags. The parts of a field must come in this order, so "level int32 default 1
 * required" is not readable.
 */
const FIELD = new RegExp(
  [
    /^(?<name>\w+) (?<type>\S+)(?<required> required)?/,
    /(?: default (?<defaultValue>"[^"]*"|true|false|-?\d+(?:\.\d+)?))?(?: zuq "(?<zuqFormat>[^"]+)")?/,
    /(?: me (?<me>true|false))?(?<novalues> novalues)?(?: when `(?<condition>[^`]+)`)?$/,
  ]
    .map(({ source }) => source)
    .join(''),
)

/** Reads a service's file; `settings` are the models that it may include. */
export function readServiceSource({
  text,
  file,
  settings,
  report,
}: {
  readonly text: string
  readonly file: string
  readonly settings: ServiceSource['models']
  readonly report: Report
}): ServiceSource {
  // What stands above the first entry can belong to none, so it is reported without exception.
  const { before, groups } = groupLines(readSourceLines(text, file, report), ({ head }) => ENTRY.test(head))
  reportStrayLines(before, report)
  const models: SourceModel[] = []
  const actions: SourceAction[] = []
  const sharedTexts: SharedText[] = []
  for (const group of groups) {
    const [line, ...details] = group
    const action = ACTION.exec(line.head)?.groups
    const model = MODEL.exec(line.head)?.groups
    if (action !== undefined) actions.push(readAction(action, group, report))
    else if (model !== undefined) models.push(readModel(model, group, report))
    else if (line.head.startsWith('* ')) report(line.at, `cannot read "${line.head}"`)
    else {
      reportStrayLines(details, report, /^>$/)
      // ".userId" with its three texts becomes the shared text userId.
      if (line.head.startsWith('.')) sharedTexts.push({ name: line.head.slice(1), ...describedBy(line, details) })
      else models.push(...includedModels(line, settings, report))
    }
  }
  // Included and own models go through the same check, so a name that is both included and
  // declared is reported, and the earlier one stays.
  return {
    models: byName(models, report),
    actions: byName(actions, report),
    sharedTexts: byName(sharedTexts, report),
  }
}

function includedModels({ at, head }: SourceLine, settings: ServiceSource['models'], report: Report): SourceModel[] {
  // Drops the word "include:" and keeps the names after it.
  const [, ...names] = head.split(' ')
  return names.flatMap((name) => {
    // The model is taken over as it is, so its `at` still points to where it was declared and not
    // to the include line.
    const model = settings.get(name)
    if (model === undefined) report(at, `settings.txt has no model ${name}`)
    return model ?? []
  })
}

type Groups = Readonly<Record<string, string | undefined>>

function readModel(groups: Groups, [line, ...body]: LineGroup, report: Report): SourceModel {
  const { name = '', parent, dataKind, listable, masterData, optional } = groups
  // `own` ends at the first field. Up to there only heads that DETAIL knows can occur, so the one
  // kind left to report as stray is a "= " line, which needs a field above it.
  const { before: own, groups: fields } = groupLines(body, startsField)
  reportStrayLines(own, report, /^(>$|parentKeys: |keys: )/)
  return {
    kind: 'model',
    name,
    parent,
    dataKind,
    listable: listable !== undefined,
    masterData,
    masterDataOptional: optional !== undefined,
    parentKeys: readKeys('parentKeys: ', own, report),
    keys: readKeys('keys: ', own, report),
    fields: readFields(fields, report),
    ...describedBy(line, own),
  }
}

function readAction(groups: Groups, [line, ...body]: LineGroup, report: Report): SourceAction {
  const { name = '', category = '', model = '' } = groups
  const { before: own, groups: fields } = groupLines(body, startsField)
  // Actions have no keys, so key lists are stray here as well as values.
  reportStrayLines(own, report, /^>$/)
  return { kind: 'action', name, category, model, fields: readFields(fields, report), ...describedBy(line, own) }
}

/**
 * Saying what is no field, instead of what is one, catches misspelt details: "key: name" is taken
 * for a field, FIELD cannot match it, and readField reports it.
 */
const startsField = ({ head }: SourceLine): boolean => !DETAIL.test(head)

function readKeys(list: string, lines: readonly SourceLine[], report: Report): SourceKey[] {
  return lines
    .filter(({ head }) => head.startsWith(list))
    .flatMap(({ at, head }) => {
      // Several lines with the same list add up. An entry that cannot be read is reported and left
      // out, while its neighbours stay.
      const entries = head.slice(list.length).split(' ')
      return entries.flatMap((entry) => {
        const key = readKey(at, entry)
        if (key === undefined) report(at, `cannot read the key "${entry}"`)
        return key ?? []
      })
    })
}

/** "staminaName=name", "season:int64" or "userId": external name, property that holds the key, type. */
function readKey(at: string, entry: string): SourceKey | undefined {
  const groups = KEY.exec(entry)?.groups
  if (groups === undefined) return undefined
  // A missing property name falls back to the external name, which must therefore be unpacked
  // first. "season:int64" gives season, season and int64; "staminaName=name" gives staminaName,
  // name and string.
  const { externalName = '', fieldName = externalName, type = 'string' } = groups
  return { at, externalName, fieldName, type }
}

const readFields = (groups: readonly LineGroup[], report: Report): ReadonlyMap<string, SourceField> =>
  byName(
    groups.flatMap((group) => readField(group, report) ?? []),
    report,
  )

function readField([line, ...details]: LineGroup, report: Report): SourceField | undefined {
  const groups = FIELD.exec(line.head)?.groups
  if (groups === undefined) {
    report(line.at, `cannot read "${line.head}"`)
    return undefined
  }
  // Looks at details after the head has been read. An unreadable field is reported once and its
  // details are passed over.
  reportStrayLines(details, report, /^(>$|= )/)
  const { name = '', type = '', required, defaultValue, zuqFormat, me, novalues, condition } = groups
  return {
    name,
    type,
    required: required !== undefined,
    defaultValue: defaultValue === undefined ? undefined : readDefaultValue(defaultValue),
    zuqFormat,
    me: me === undefined ? undefined : me === 'true',
    takesAnyValue: novalues !== undefined,
    condition,
    values: new Map(
      details.filter(({ head }) => head.startsWith('= ')).flatMap((values) => readValues(values, report)),
    ),
    ...describedBy(line, details),
  }
}

function readDefaultValue(text: string): string | number | boolean {
  // The quotes decide the type: "5" in quotes stays a string, a bare 5 becomes a number. Whether
  // that suits the field's type is not judged here.
  if (text.startsWith('"')) return text.slice(1, -1)
  return text === 'true' || text === 'false' ? text === 'true' : Number(text)
}

function readValues({ at, head, text: label }: SourceLine, report: Report) {
  // "= a b c" declares three values without labels. One label cannot serve several values, hence
  // the report below.
  const [, ...values] = head.split(' ')
  if (label !== undefined && values.length > 1) {
    report(at, 'a value with a label of its own needs a line of its own')
  }
  return values.map((value) => [value, { at, label }] as const)
}
