/*
 * Resolves where a user data binding writes and which model a list field holds, and reports
 * failures with a `userDataBinding` code and its facts. The mount path leads to a type, the
 * property id to one of its effective properties and, for decoders, that property to the
 * properties of its inline elements. `resolveProjectionTargetElementProperties` builds on
 * `resolveSpecialBindingTargetPropertyIssue` and wraps its failure, which keeps absent targets
 * apart from unsuitable ones. For model lists, the failure kinds of `resolveModelArrayElement` are
 * translated into codes.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { UserDataOnlyBinding } from '#core/model/bindings/user-data/user-data-binding.ts'
import type { UserDataProjectionKind } from '#core/model/bindings/user-data/user-data-projection.ts'
import { type MountPathLabel, resolveMountPathLabel } from '#core/model/canonical-types/mount-labels.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { DomainTypeSite } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import {
  type LineageProperties,
  resolveListInlineElement,
} from '#core/rows/binding-analysis/sources/lineage-properties.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import type { DomainTypeMountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { resolveModelArrayElement } from './decode-targets.ts'

type UserDataWriterKind = UserDataOnlyBinding['kind'] | UserDataProjectionKind

/** Where a binding of a user data resource writes; decoders and projections hold these members themselves. */
export type UserDataBindingTarget = {
  /**
   * Only copied into the cause of a failure; the lookup is the same for each kind.
   */
  readonly kind: UserDataWriterKind
  readonly parameterName: KvxPropertyName
  readonly targetMountPath: DomainTypeMountPath
  readonly targetPropertyId: PropertyId
}

/**
 * The label is also built for a path that does not resolve, so a finding can name the place in
 * either case.
 */
type MountCause = {
  readonly bindingKind: UserDataWriterKind
  readonly parameterName: KvxPropertyName
  readonly mount: MountPathLabel
}

/** The target is not there. */
type TargetMountIssue =
  | { readonly code: 'userDataBinding.targetMountUnresolved'; readonly cause: MountCause }
  | {
      readonly code: 'userDataBinding.targetPropertyNotFound'
      /**
       * Only the id can be given, because a property that was not found has no name to show.
       */
      readonly cause: MountCause & { readonly propertyId: PropertyId }
    }

/**
 * Filled in after the property has been found, which is why its name is known here and not in
 * `TargetMountIssue`.
 */
type OnProperty = {
  readonly parameterName: KvxPropertyName
  readonly propertyId: PropertyId
  readonly propertyName: PropertyName
}

/** The target takes no decoded elements. */
type ElementTargetRefusal =
  | {
      readonly code:
        | 'userDataBinding.targetNotInlineList'
        | 'userDataBinding.targetInlineTypeUnselected'
        | 'userDataBinding.targetBindingHintNotUserData'
      readonly facts: OnProperty
    }
  | {
      readonly code: 'userDataBinding.targetInlineTypeUnresolved'
      /**
       * Unlike the refusals above, this one has a chosen type to name: the id that led to nothing.
       */
      readonly facts: OnProperty & { readonly typeId: DomainTypeId }
    }

/** The field holds no models that could be decoded. */
type ModelArrayRefusal =
  | {
      readonly code: 'userDataBinding.parameterNotInSchema' | 'userDataBinding.parameterIsTransactionActionArray'
      readonly facts: { readonly parameterName: string }
    }
  | {
      readonly code: 'userDataBinding.parameterNotModelArray'
      readonly facts: { readonly parameterName: string; readonly catalogType: string }
    }
  | {
      readonly code: 'userDataBinding.elementModelNotInCatalog'
      readonly facts: {
        readonly parameterName: string
        readonly service: KvxServiceName
        readonly modelName: KvxModelName
      }
    }

/** Only types that the package declares itself take values of the backend. */
export function resolveSpecialBindingTargetPropertyIssue(
  { kind: bindingKind, parameterName, targetMountPath, targetPropertyId: propertyId }: UserDataBindingTarget,
  bound: ProjectPackage,
): Result<{ readonly site: DomainTypeSite; readonly property: DomainTypeProperty }, TargetMountIssue> {
  // A function, so that the label is resolved only when a failure needs it.
  const cause = (): MountCause => ({
    bindingKind,
    parameterName,
    mount: resolveMountPathLabel(targetMountPath, bound.pkg.id, bound.project),
  })
  // A path that is not `local` is not even tried. Seen from `game`, `base.Perk` therefore gives
  // `targetMountUnresolved`, although the type exists in `base`.
  const mounted = targetMountPath.kind === 'local' ? bound.resolveMountPathToTypeResolution(targetMountPath) : undefined
  if (mounted === undefined) return Result.failure({ code: 'userDataBinding.targetMountUnresolved', cause: cause() })
  const property = mounted.resolution.resolved.effectiveProperties.byId.get(propertyId)
  // The site goes back along with the property because the elements of a list are resolved from
  // both.
  return property === undefined
    ? Result.failure({ code: 'userDataBinding.targetPropertyNotFound', cause: { ...cause(), propertyId } })
    : Result.success({ site: { kind: 'domainType', ...mounted }, property })
}

/**
 * `mount` means that the target was not found, `projection` that it was found but takes no decoded
 * elements.
 */
type ElementTargetFailure =
  | { readonly kind: 'mount'; readonly issue: TargetMountIssue }
  | { readonly kind: 'projection'; readonly refusal: ElementTargetRefusal }

/** The properties of the records that a decoder writes into a list. */
export function resolveProjectionTargetElementProperties(
  target: UserDataBindingTarget,
  bound: ProjectPackage,
): Result<LineageProperties, ElementTargetFailure> {
  // Comes first because the checks below read the type and the hint of a property that must exist.
  const found = resolveSpecialBindingTargetPropertyIssue(target, bound)
  if (found.kind === 'failure') return Result.failure({ kind: 'mount', issue: found.error })
  const { site, property } = found.value
  const { id: propertyId, name: propertyName, type, bindingHint } = property
  const facts: OnProperty = { parameterName: target.parameterName, propertyId, propertyName }
  // The `as const` keeps `projection` a literal, so that the result matches
  // `ElementTargetFailure`.
  const refuse = (refusal: ElementTargetRefusal) => Result.failure({ kind: 'projection' as const, refusal })
  // The order of the checks fixes which refusal is reported when several apply. A `string[]`
  // without the hint gives `targetNotInlineList`, and an `inline[]` without it gives
  // `targetInlineTypeUnselected`; only a list with a chosen type gets as far as the hint.
  if (type.kind !== 'list' || type.elementType.kind !== 'inline') {
    return refuse({ code: 'userDataBinding.targetNotInlineList', facts })
  }
  const { targetTypeId } = type.elementType
  if (targetTypeId === undefined) return refuse({ code: 'userDataBinding.targetInlineTypeUnselected', facts })
  // The hint has to match exactly, so a property with no hint at all is refused as well.
  if (bindingHint !== 'userData') return refuse({ code: 'userDataBinding.targetBindingHintNotUserData', facts })
  // A chosen type can still fail to resolve: `inline Gone[]` carries a type id, but no type of
  // that name is declared.
  const element = resolveListInlineElement({ site, propertyId, targetTypeId }, bound)
  return element === undefined
    ? refuse({ code: 'userDataBinding.targetInlineTypeUnresolved', facts: { ...facts, typeId: targetTypeId } })
    : Result.success(element)
}

/** As `resolveModelArrayElement`, refused as a finding of the resource. */
export function resolveNonActionModelArrayElementIssue(
  parameterName: string,
  model: ModelCatalog,
  catalog: Catalog,
): Result<ModelCatalog, ModelArrayRefusal> {
  // Only a failure is rewritten; an element model that was found passes through as it is.
  return Result.mapError(resolveModelArrayElement(model, parameterName, catalog), (failure): ModelArrayRefusal => {
    switch (failure.kind) {
      case 'parameterNotOnHost':
        return { code: 'userDataBinding.parameterNotInSchema', facts: { parameterName } }
      case 'notDepthOneModelArray': {
        // Shows the type as the catalog spells it, so that the reader sees why the field does not
        // count as a list of models. The property is known to exist here, since
        // `parameterNotOnHost` was ruled out earlier; the fallback covers the optional result of
        // the lookup.
        const catalogType = model.getProperty(parameterName)?.parsedType.typeString ?? ''
        return { code: 'userDataBinding.parameterNotModelArray', facts: { parameterName, catalogType } }
      }
      case 'transactionActionArray':
        return { code: 'userDataBinding.parameterIsTransactionActionArray', facts: { parameterName } }
      case 'elementModelMissing': {
        const { elementService: service, elementModelName: modelName } = failure
        return { code: 'userDataBinding.elementModelNotInCatalog', facts: { parameterName, service, modelName } }
      }
      default:
        // A failure kind added to `resolveModelArrayElement` does not compile here until it is
        // given a code.
        return assertNever(failure)
    }
  })
}
