import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import {
  type OwnPropertySource,
  type PropertySource,
  type TransformArgument,
  type TransformArgumentSource,
  type TransformInvocation,
  TransformTarget,
} from '#core/model/bindings/transform-invocation.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import type { ActionCategory, ParameterType } from '#core/values/types/property-type.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { EnteredValue } from './entered-values.ts'

/** A call whose arguments read the row that it fills. */
export type OwnCall = TransformInvocation<OwnPropertySource>

export type OwnArgumentSource = TransformArgumentSource<OwnPropertySource>

export type DelegationCandidate = PackageRef & { readonly key: string; readonly transform: ActionTransform }

export const UNSELECTED_CALL: OwnCall = { target: TransformTarget.unselected(), arguments: [] }

/** All transforms that a package can call, its own first. */
export function delegationCandidatesOf(project: Project, packageId: PackageId): readonly DelegationCandidate[] {
  const pkg = project.getPackage(packageId)
  if (pkg === undefined) return []
  return project.dependencyGraph.getDependencyClosurePackages(pkg).flatMap((owner) =>
    owner.actionTransforms.toArray().map((transform) => ({
      ...owner.toRef(),
      key: `${owner.id}/${transform.id}`,
      transform,
    })),
  )
}

export const filterCandidatesByCategory = (
  candidates: readonly DelegationCandidate[],
  category: ActionCategory,
): readonly DelegationCandidate[] => candidates.filter(({ transform }) => transform.category === category)

export const candidateOfCall = (
  candidates: readonly DelegationCandidate[],
  { target }: Pick<OwnCall, 'target'>,
): DelegationCandidate | undefined =>
  target.kind === 'selected'
    ? candidates.find(
        ({ packageId, transform }) => packageId === target.transformPackageId && transform.id === target.transformId,
      )
    : undefined

/** Arguments stay whose parameters the new transform has too. */
export const retarget = <Property extends PropertySource>(
  call: TransformInvocation<Property>,
  { packageId, transform }: DelegationCandidate,
): TransformInvocation<Property> => ({
  target: TransformTarget.selected(packageId, transform.id),
  arguments: call.arguments.filter(({ parameterName }) => transform.parameters.hasName(parameterName)),
})

/** Nothing takes the argument away. */
export function upsertArgument<Property extends PropertySource>(
  call: TransformInvocation<Property>,
  parameterName: TransformParameterName,
  source: TransformArgumentSource<Property> | undefined,
): TransformInvocation<Property> {
  const index = call.arguments.findIndex((argument) => argument.parameterName === parameterName)
  const added: readonly TransformArgument<Property>[] = source === undefined ? [] : [{ parameterName, source }]
  const at = index < 0 ? call.arguments.length : index
  return { ...call, arguments: call.arguments.toSpliced(at, index < 0 ? 0 : 1, ...added) }
}

export type ArgumentKind = 'none' | OwnArgumentSource['kind']

/** What can be handed to a parameter, and what it has already. */
export function offeredArgumentKinds(type: ParameterType, present: ArgumentKind): readonly ArgumentKind[] {
  const element = type.kind === 'list' ? type.elementType : type
  const fitting: readonly ArgumentKind[] =
    PropertyType.actionCategory(element) === undefined
      ? ['none', 'domainProperty', 'static', 'placeholder']
      : ['none', 'domainProperty', 'actionTransformRef', 'actionLiteral']
  return fitting.includes(present) ? fitting : [...fitting, present]
}

/** How a fixed value for the parameter is typed; nothing for what is written as JSON. */
export const parameterTypedAs = (type: ParameterType) => {
  if (type.kind === 'primitive') return type.primitiveType
  return type.kind === 'enum' || type.kind === 'ref' ? 'string' : undefined
}

/** Nothing when the text is no value for the parameter. */
export function fixedArgument(
  kind: 'static' | 'actionLiteral' | 'placeholder',
  entered: EnteredValue,
  type: ParameterType,
): OwnArgumentSource | undefined {
  if (kind === 'placeholder') return entered.text === '' ? undefined : { kind, value: entered.text }
  const value =
    kind === 'static' ? EnteredValue.read(entered, parameterTypedAs(type)) : EnteredValue.readAction(entered)
  return value === undefined ? undefined : { kind, value }
}
