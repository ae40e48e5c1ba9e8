/*
 * Replaces the type and property names in the calls of an expression with ids. Each call is
 * handled by itself: a type argument without a dot is looked up as a type, while one with dots is
 * read as a host type followed by a path into its inline elements, the host being of another
 * package or of this one. A part that cannot be resolved falls back to its written text.
 */
import type { BuildContext, TypeEntry } from '#cli/dsl/records/build-context.ts'
import { resolveInlineTarget } from '#cli/dsl/references/mounts.ts'
import { findPropertyId, slotsOfEntry } from '#cli/dsl/references/property-slots.ts'
import { type CallArguments, ExpressionText, type RewrittenCall } from '#core/values/expressions/call-arguments.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { type DomainTypeMountPath, MountPath } from '#core/values/paths/mount-path.ts'

/** An expression with ids in place of the names in its calls. What the package does not have stays as written. */
export const rewriteExpressionNames = (context: BuildContext, expression: string): ExpressionText =>
  ExpressionText.rewriteCalls({ expression, inlineElements: [] }, (call) => rewrittenCall(context, call))

/**
 * Names win over ids: text that is both the name of one type and the id of another finds the
 * former.
 */
const entryNamed = ({ domainTypeByName, domainTypeById }: BuildContext, written: string): TypeEntry | undefined =>
  domainTypeByName.get(written) ?? domainTypeById.get(written)

function rewrittenCall(context: BuildContext, call: CallArguments): RewrittenCall {
  const { typeArgument, propertyArgument } = call
  const asWritten = { type: typeArgument, propertyArgument }
  // "Order.lines.tax" gives the host "Order" and the path ["lines", "tax"]; without a dot the path
  // is empty.
  const [host = '', ...path] = typeArgument.split('.')
  const entry = entryNamed(context, host)
  if (path.length === 0) {
    if (entry === undefined) return asWritten
    const propertyId = findPropertyId(slotsOfEntry(entry), propertyArgument)
    // The type gets its id even when the property is not found, so a call can come out half
    // rewritten.
    return { type: { kind: 'ordinary', typeId: entry.id }, propertyArgument: propertyId ?? propertyArgument }
  }
  // Tried before the local entry. The path behind such a host must consist of property ids
  // already, as no names are looked up for it.
  const external = externalHost(host)
  if (external !== undefined) return { type: inlineElements(external, path) ?? typeArgument, propertyArgument }
  const target = entry && resolveInlineTarget(context, { host: entry.def, propertyPath: path })
  if (entry === undefined || target?.path === undefined) return asWritten
  const { propertyPath, propertyIdByName } = target.path
  return {
    type: inlineElements(MountPath.local(entry.id), propertyPath) ?? typeArgument,
    propertyArgument: propertyIdByName.get(propertyArgument) ?? propertyArgument,
  }
}

/** A type of another package, written as "package/type" by its ids. */
function externalHost(written: string): DomainTypeMountPath | undefined {
  // Exactly two parts are accepted: "a/b/c" leaves "c" over and is refused.
  const [packageId, typeId, ...further] = written.split('/')
  const [checkedPackage, checkedType] = [PackageId.create(packageId), DomainTypeId.create(typeId)]
  if (further.length > 0 || checkedPackage.kind === 'failure' || checkedType.kind === 'failure') return undefined
  return MountPath.dependency(checkedPackage.value, checkedType.value)
}

function inlineElements(host: DomainTypeMountPath, path: readonly string[]): RewrittenCall['type'] | undefined {
  // Parts that are not property ids drop out here, and the length check below then refuses the
  // whole path: with one bad part of two, 1 < 2. An empty path is refused too.
  const ids = path.flatMap((id) => {
    const checked = PropertyId.create(id)
    return checked.kind === 'success' ? [checked.value] : []
  })
  const [first, ...further] = ids
  if (first === undefined || ids.length < path.length) return undefined
  return { kind: 'inlineElement', mount: MountPath.inlineElement(host, [first, ...further]) }
}
