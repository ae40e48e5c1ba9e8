import { AppRoutes, type FieldTarget, linkTo, type RowTarget } from '#core/contract/app-routes.ts'
import { PLACE_SEPARATOR } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'
import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { CellStep, FindingPlace, PlaceInside } from '#core/rows/checks/finding-place.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { FindingNames } from './finding-names.ts'

/** What the reader sees already, from the whole project down to the row or field itself. */
export type ShownAround = 'project' | 'package' | 'subject' | 'row' | 'place'

/** The steps to the place that are not shown around the words; empty when all are. */
export function placeText({ subject, inside, rowType }: FindingPlace, names: FindingNames, shown: ShownAround): string {
  const foreignType = rowType === undefined ? [] : [names.type(rowType)]
  const steps = {
    project: [names.package(subject)],
    package: subject.kind === 'package' ? foreignType : [names.subject(subject)],
    subject: inside?.kind === 'cell' ? [names.list([inside.instanceId])] : [],
    row: inside ? stepsInside({ subject, inside, rowType }, names) : [],
    place: [],
  }
  const levels = ['project', 'package', 'subject', 'row', 'place'] as const
  return levels
    .slice(levels.indexOf(shown))
    .flatMap((level) => steps[level])
    .join(PLACE_SEPARATOR)
}

/** A sentence behind its place, as lists have it. */
export const placedText = (place: string, text: string, t: Translate): string =>
  place === '' ? text : t('findings:placed', { place, text })

/** The same of several rows, which are named where the language has them. */
export function placedRowsText(place: string, text: string, rows: string, t: Translate): string {
  if (place === '' || rows === '') return placedText(place || rows, text, t)
  return t('findings:placedRows', { place, rows, text: text.replace(/[.。]$/, '') })
}

function stepsInside(
  { subject, inside, rowType }: Pick<FindingPlace, 'subject' | 'rowType'> & { readonly inside: PlaceInside },
  names: FindingNames,
): readonly string[] {
  switch (inside.kind) {
    case 'property':
    case 'cell': {
      const [column, ...below] = inside.path
      const table = rowType ?? (subject.kind === 'domainType' ? subject : undefined)
      if (table === undefined || column === undefined || 'index' in column) return inside.path.map(stepText)
      return [names.column(table, column), ...below.map(stepText)]
    }
    case 'field': {
      const { parameterName, program, argument } = inside
      const ofArgument = argument === undefined ? [] : [argument]
      if (program === undefined) {
        return [...(parameterName === ACTION_PROGRAM_PATH ? [] : [names.field(subject, parameterName)]), ...ofArgument]
      }
      return [
        ...(program.kind === 'actionProperty' ? [names.field(subject, program.propertyName)] : []),
        // The whole action has no field of its own.
        ...(parameterName === ACTION_PROGRAM_PATH ? [] : [names.requestField({ subject, inside }, parameterName)]),
        ...ofArgument,
      ]
    }
    case 'output': {
      const { outputIndex, parameterName } = inside
      const output = names.t('findings:place.output', { number: outputIndex + 1 })
      return parameterName === undefined ? [output] : [output, names.requestField({ subject, inside }, parameterName)]
    }
    case 'item':
      if (inside.itemName !== '') return [inside.itemName]
      return inside.itemKind === undefined ? [] : [names.t(`pages:uiComponent.kind.${inside.itemKind}`)]
    default:
      return assertNever(inside)
  }
}

const stepText = (step: CellStep): string => ('index' in step ? String(step.index + 1) : step.propertyName)

/** The page of a subject; nothing as long as there is none. */
export const subjectUrl = (subject: ProblemSubject): string | undefined => placeUrl({ subject })

/** The page on which the place has the focus; nothing as long as there is none. `language` is that of a text in a cell. */
export function placeUrl(
  place: FindingPlace,
  field = fieldTarget(place.inside),
  language?: string,
): string | undefined {
  const { subject, inside, rowType } = place
  const { packageId } = subject
  switch (subject.kind) {
    case 'package': {
      if (rowType === undefined) return linkTo(AppRoutes.packageUrl(packageId))
      const target = { owner: rowType.packageId, ...rowTarget(inside, language) }
      return linkTo(AppRoutes.masterDataViewUrl(packageId, rowType.domainTypeId, target))
    }
    case 'domainType': {
      const { domainTypeId } = subject
      const target = rowTarget(inside, language)
      if (target !== undefined) return linkTo(AppRoutes.masterDataViewUrl(packageId, domainTypeId, target))
      const property = inside?.kind === 'property' ? inside.path[0]?.propertyId : undefined
      return linkTo(AppRoutes.domainTypeUrl(packageId, domainTypeId, property))
    }
    case 'masterDataResource':
      return linkTo(AppRoutes.masterResourceUrl(packageId, subject.resourceId, field))
    case 'userDataResource':
      return linkTo(AppRoutes.userResourceUrl(packageId, subject.resourceId, field))
    case 'uiComponent':
      return linkTo(AppRoutes.uiComponentUrl(packageId, subject.definitionId, field))
    case 'actionTransform':
      return linkTo(AppRoutes.transformUrl(packageId, subject.actionTransformId, field))
    default:
      return assertNever(subject)
  }
}

/** Where several rows are mended that have one fault: at the first one, or in the table that lacks rows for them. */
export function rowsUrl({ subject, rowType }: FindingPlace, [first]: readonly FindingPlace[]): string | undefined {
  if (subject.kind !== 'masterDataResource' || rowType === undefined) return first && placeUrl(first)
  const { packageId } = subject
  const target = rowType.packageId === packageId ? {} : { owner: rowType.packageId }
  return linkTo(AppRoutes.masterDataViewUrl(packageId, rowType.domainTypeId, target))
}

const rowTarget = (inside: PlaceInside | undefined, language: string | undefined): RowTarget | undefined =>
  inside?.kind === 'cell'
    ? {
        row: inside.rowKey ?? inside.instanceId,
        property: inside.path.find((step) => 'propertyId' in step)?.propertyId,
        element: [...elementSteps(inside.path), ...(language === undefined ? [] : [textStep(language)])],
      }
    : undefined

/** Leads to the text of one language in a cell. */
export const textStep = (language: string): string => `text:${language}`

/** Each element by its list and its position there. */
export const elementSteps = (path: readonly CellStep[]): readonly string[] =>
  path.flatMap((step, position) => {
    const list = path[position - 1]
    return 'index' in step && list && 'propertyId' in list ? [`${list.propertyId}:${step.index}`] : []
  })

/** Where the place stands on the page of its resource, transform or component; nothing for all of it. */
export function fieldTarget(inside: PlaceInside | undefined): FieldTarget | undefined {
  if (inside?.kind === 'output') return { scope: `output/${inside.outputIndex}`, path: inside.parameterName ?? '' }
  if (inside?.kind === 'item') return { scope: inside.itemId, path: inside.slot ?? '' }
  if (inside?.kind !== 'field') return undefined
  const { parameterName: path, program } = inside
  if (program === undefined) return { path }
  return {
    scope: program.kind === 'rootProgram' ? program.kind : `${program.propertyName}/${program.programIndex}`,
    path,
  }
}
