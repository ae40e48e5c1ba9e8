/*
 * Finds and rewrites what value bindings refer to: sources, mounts, packages and local domain
 * types. Each function branches on the binding's kind and passes the work on to the sources or
 * mounts held there. The rewriting functions return the given binding when it is not concerned,
 * and removing a type first asks localTypeIdsOf whether there is anything to remove. An expression
 * holds its references in text and parsed calls, so it takes its own branch.
 */
import { mapIfChanged } from '#core/values/collections/collection.ts'
import { BindingExpression } from '#core/values/expressions/binding-expression.ts'
import { ExpressionText } from '#core/values/expressions/call-arguments.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { getStructuralBindingSources } from './binding-kinds.ts'
import { BindingSource } from './binding-source.ts'
import { renameTargetMount } from './target-mount.ts'
import { TransformDecodeBinding } from './user-data/transform-decode-binding.ts'
import { ZuqRefBinding } from './user-data/zuq-ref-binding.ts'
import type { ValueBinding } from './value-binding.ts'

/**
 * This signature promises callers the same binding type that they passed; the implementation below
 * works on the whole union.
 */
export function renameValueBindingPackageId<Binding extends ValueBinding>(
  binding: Binding,
  oldId: PackageId,
  newId: PackageId,
): Binding
export function renameValueBindingPackageId(binding: ValueBinding, oldId: PackageId, newId: PackageId): ValueBinding {
  switch (binding.kind) {
    case 'static':
    case 'skip':
    case 'resourceKey':
    case 'placeholder':
      // These kinds name no package, so the same object goes back.
      return binding
    case 'domainProperty':
    case 'domainPropertyKey':
    case 'domainProperties':
      return mapBindingSources(binding, (source) => BindingSource.renamePackageId(source, oldId, newId))
    case 'expression':
      return BindingExpression.renamePackageId(binding, oldId, newId)
    case 'zuqRef':
      return ZuqRefBinding.renamePackageId(binding, oldId, newId)
    case 'modelArrayDecode':
    case 'elementProjection':
      return renameTargetMount(binding, oldId, newId)
    case 'transformDecode':
      // This kind refers to packages both in its target mount and in its own content. The second
      // rename takes the result of the first, so both changes end up in one binding.
      return TransformDecodeBinding.renamePackageId(renameTargetMount(binding, oldId, newId), oldId, newId)
    default:
      return assertNever(binding)
  }
}

/** The binding with other sources in the place of those that it holds. */
export function mapBindingSources<Binding extends ValueBinding>(
  binding: Binding,
  map: (source: BindingSource) => BindingSource,
): Binding
export function mapBindingSources(binding: ValueBinding, map: (source: BindingSource) => BindingSource): ValueBinding {
  if (binding.kind === 'domainProperties') {
    // When each source comes back as the same object, the array does too, and the binding keeps
    // its identity.
    const sources = mapIfChanged(binding.sources, map)
    return sources === binding.sources ? binding : { ...binding, sources }
  }
  // Kinds without structural sources leave here, expressions included; map never sees what their
  // text reads.
  if (binding.kind !== 'domainProperty' && binding.kind !== 'domainPropertyKey') return binding
  const source = map(binding.source)
  return source === binding.source ? binding : { ...binding, source }
}

/** A mount that a binding names. With a source it is meant where the source's scopes lead. */
export type ReferencedMount = { readonly mountPath: MountPath; readonly source?: BindingSource }

export function collectReferencedMounts(binding: ValueBinding): readonly ReferencedMount[] {
  if ('targetMountPath' in binding) return [{ mountPath: binding.targetMountPath }]
  // Inline elements are named by the expression itself, so their mounts come without a source.
  if (binding.kind === 'expression') return binding.inlineElements.map((mountPath) => ({ mountPath }))
  return getStructuralBindingSources(binding).flatMap(referencedMountsOfSource)
}

const referencedMountsOfSource = (source: BindingSource): readonly ReferencedMount[] =>
  BindingSource.mountPaths(source).map((mountPath) => ({ mountPath, source }))

/** Domain types of the own package that the binding needs, as often as it names them. */
export function localTypeIdsOf(binding: ValueBinding): readonly DomainTypeId[] {
  if ('targetMountPath' in binding) return localTypeIdsOfMounts([binding.targetMountPath])
  if (binding.kind === 'zuqRef') {
    return localTypeIdsOfMounts(binding.keyMappings.map(({ targetMountPath }) => targetMountPath))
  }
  if (binding.kind === 'expression') {
    // An ordinary selector names its type directly, any other one brings a mount whose local type
    // is looked up. A call without a selector needs no type.
    return ExpressionText.calls(binding).flatMap(({ selector }) => {
      if (selector === undefined) return []
      return selector.kind === 'ordinary' ? [selector.typeId] : localTypeIdsOfMounts([selector.mount])
    })
  }
  return getStructuralBindingSources(binding).flatMap(localTypeIdsOfSource)
}

/**
 * Takes the mounts of the source's local scope only, since types behind a dependency do not belong
 * to the own package.
 */
export const localTypeIdsOfSource = (source: BindingSource): readonly DomainTypeId[] =>
  localTypeIdsOfMounts(BindingSource.iterateLocalScopeMountEntries(source))

/** The binding without what it reads or writes of a deleted type of its package; nothing when nothing is left of it. */
export function withoutLocalType<Binding extends ValueBinding>(
  binding: Binding,
  typeId: DomainTypeId,
): Binding | undefined
export function withoutLocalType(binding: ValueBinding, typeId: DomainTypeId): ValueBinding | undefined {
  // Leaves early when the type is not named, so that below something is known to go.
  if (!localTypeIdsOf(binding).includes(typeId)) return binding
  if (binding.kind === 'domainProperties') {
    // Of two sources, one of which needs the type, the other stays in a smaller binding. If both
    // need it, the list is empty and the whole binding goes.
    const sources = binding.sources.filter((source) => !localTypeIdsOfSource(source).includes(typeId))
    return sources.length === 0 ? undefined : { ...binding, sources }
  }
  if (binding.kind === 'zuqRef') {
    const keyMappings = binding.keyMappings.filter(
      ({ targetMountPath }) => MountPath.localTypeId(targetMountPath) !== typeId,
    )
    return keyMappings.length === 0 ? undefined : { ...binding, keyMappings }
  }
  // The remaining kinds cannot lose just a part: without its source, its target or a type that its
  // text names, the binding goes as a whole.
  return undefined
}

/**
 * Mounts without a local type fall away through the empty list, while a type named by two mounts
 * appears twice.
 */
const localTypeIdsOfMounts = (mounts: readonly MountPath[]): readonly DomainTypeId[] =>
  mounts.flatMap((mountPath) => MountPath.localTypeId(MountPath.typeRoute(mountPath)) ?? [])
