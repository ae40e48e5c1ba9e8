import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ActionProgram } from '#core/model/bindings/action-program.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import { type ActionPropertyField, type ActionPropertyInfo, actionPropertyFieldOf } from './action-property-infos.ts'

type Bindings = Pick<MasterDataResource, 'declaredBindings' | 'actionProgram' | 'actionPropertyBindings'>

/** As they were authored, by position; nothing where none is chosen yet. */
type AuthoredPrograms = readonly (ActionProgram | undefined)[]

type ActionPropertyPrograms = ActionPropertyField & { readonly programs: AuthoredPrograms }

/** All that a master data resource binds, in the order in which it is edited and checked. */
export type BindingDocument = {
  readonly root: {
    readonly modelBindings: MasterDataResource['declaredBindings']
    readonly program?: ActionProgram
  }
  /** One entry for each action property of the mounted type, then for other fields of the model that get programs. */
  readonly actionProperties: ReadonlyMap<KvxPropertyName, ActionPropertyPrograms>
  /** Programs for what takes no actions. */
  readonly orphanActionProperties: ReadonlyMap<KvxPropertyName, AuthoredPrograms>
}

export function buildBindingDocument(
  { declaredBindings, actionProgram, actionPropertyBindings }: Bindings,
  infos: readonly ActionPropertyInfo[],
  model: ModelCatalog | undefined,
): BindingDocument {
  const programsByName = Map.groupBy(actionPropertyBindings, ({ propertyName }) => propertyName)
  const programsOf = (name: KvxPropertyName) => programsByName.get(name)?.map(({ program }) => program) ?? []
  const ofType = new Set(infos.map(({ propertyName }) => propertyName))
  const ofModel = Array.from(programsByName.keys()).flatMap((name) =>
    ofType.has(name) || model === undefined ? [] : (actionPropertyFieldOf(model, name) ?? []),
  )
  const actionProperties = new Map(
    [...infos, ...ofModel].map(({ propertyName, category, isList }) => [
      propertyName,
      { propertyName, category, isList, programs: programsOf(propertyName) },
    ]),
  )
  const orphans = [...programsByName.keys()].filter((name) => !actionProperties.has(name))
  return {
    root: { modelBindings: declaredBindings, program: actionProgram },
    actionProperties,
    orphanActionProperties: new Map(orphans.map((name) => [name, programsOf(name)])),
  }
}

type CheckedProgram = {
  readonly program?: ActionProgram
  readonly category: ActionCategory
}

/** A program with all that its checks need to know of its place. */
export type DocumentProgram =
  | (CheckedProgram & { readonly scope: { readonly kind: 'rootProgram' }; readonly actionProperty?: undefined })
  | (CheckedProgram & {
      readonly scope: {
        readonly kind: 'actionProperty'
        readonly propertyName: KvxPropertyName
        readonly programIndex: number
      }
      readonly isList: boolean
      readonly actionProperty: KvxPropertyName
    })

/** The root program, then those of the action properties. */
export function documentPrograms({
  document: { root, actionProperties },
  rootCategory,
}: {
  readonly document: BindingDocument
  /** Absent for a model that holds no action. */
  readonly rootCategory?: ActionCategory | undefined
}): readonly DocumentProgram[] {
  const rootProgram: readonly DocumentProgram[] =
    rootCategory === undefined
      ? []
      : [
          {
            program: root.program,
            category: rootCategory,
            scope: { kind: 'rootProgram' },
          },
        ]
  const ofProperties = Array.from(actionProperties.values()).flatMap(({ propertyName, category, isList, programs }) =>
    programs.map(
      (program, programIndex): DocumentProgram => ({
        program,
        category,
        scope: { kind: 'actionProperty', propertyName, programIndex },
        isList,
        actionProperty: propertyName,
      }),
    ),
  )
  return [...rootProgram, ...ofProperties]
}
