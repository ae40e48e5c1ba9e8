/*
 * Defines the findings about relations as a union told apart by `kind`, and puts each into one
 * translated sentence. `formatIssue` reads the fields that belong to the kind, replaces ids by
 * display names through `names`, and hands them to the translation of that kind. The findings
 * themselves hold ids and plain names but no finished sentences, so the language is settled only
 * when they are shown.
 */
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'

/** Why a line cannot be drawn, or what is easily mistaken. `subject` is where it is mended. */
export type RelationsDiagnostic = { readonly subject: ProblemSubject } & (
  | { readonly kind: 'dependencyMissing'; readonly packageId: PackageId }
  | { readonly kind: 'extendedPackageMissing'; readonly type: PackageTypeKey; readonly packageId: PackageId }
  | { readonly kind: 'extendedTypeMissing'; readonly type: PackageTypeKey; readonly source: PackageTypeKey }
  | { readonly kind: 'transformMissing'; readonly transformId: ActionTransformId }
  /** `packageId` has the rows that the binding reads. */
  | {
      /**
       * Kinds that share their fields share a member of the union, and likewise a case in
       * `formatIssue`.
       */
      readonly kind: 'bindingPackageUnreachable' | 'bindingRowsMissing'
      readonly parameterName: string
      readonly packageId: PackageId
    }
  | { readonly kind: 'resourceRowsMissing'; readonly mountPath: MountPath }
  | {
      readonly kind: 'importSourceUnreachable' | 'importNotFound' | 'importBroken'
      readonly type: PackageTypeKey
    }
  | { readonly kind: 'importAmbiguous'; readonly type: PackageTypeKey; readonly candidates: readonly PackageId[] }
  | { readonly kind: 'typeNameCollision'; readonly typeName: string }
  /** Unresolved: nobody can tell whether they are the same. */
  | {
      readonly kind: 'importNameAmbiguous' | 'importNameUnresolved'
      readonly typeName: string
      readonly via: readonly PackageId[]
    }
)

/** One sentence in the words of the window. */
export function formatIssue(diagnostic: RelationsDiagnostic, names: FindingNames, t: Translate): string {
  const { subject } = diagnostic
  // The subject can be passed whole, since it has a `packageId`; this is the package in which the
  // finding is mended.
  const own = names.package(subject)
  const packageName = (packageId: PackageId) => names.package({ packageId })
  const listed = (ids: readonly PackageId[]) => names.list(ids.map(packageName))
  switch (diagnostic.kind) {
    case 'dependencyMissing':
      return t('pages:relations.issue.dependencyMissing', { source: own, package: packageName(diagnostic.packageId) })
    case 'extendedPackageMissing':
      return t('pages:relations.issue.extendedPackageMissing', {
        type: names.type(diagnostic.type),
        source: own,
        package: packageName(diagnostic.packageId),
      })
    case 'extendedTypeMissing':
      // Of `source` only the package goes into the sentence, not the id of the type.
      return t('pages:relations.issue.extendedTypeMissing', {
        type: names.type(diagnostic.type),
        package: packageName(diagnostic.source.packageId),
      })
    case 'transformMissing':
      return t('pages:relations.issue.transformMissing', { resource: names.subject(subject) })
    case 'bindingPackageUnreachable':
    case 'bindingRowsMissing':
      // The kind is part of the translation key here, so renaming one means renaming its text as
      // well. `bindingRowsMissing`, for example, reads `pages:relations.issue.bindingRowsMissing`.
      return t(`pages:relations.issue.${diagnostic.kind}`, {
        resource: names.subject(subject),
        field: names.field(subject, diagnostic.parameterName),
        source: own,
        package: packageName(diagnostic.packageId),
      })
    case 'resourceRowsMissing': {
      const { typeId, ...route } = MountPath.typeRoute(diagnostic.mountPath)
      // A type is named as its own package knows it. If the path leads through a dependency, that
      // is the package of the first hop; otherwise it is the one that has the resource. A resource
      // in package A whose path first goes to B thus has its type looked up in B.
      const packageId = 'firstHopPackageId' in route ? route.firstHopPackageId : subject.packageId
      return t('pages:relations.issue.resourceRowsMissing', {
        resource: names.subject(subject),
        type: names.type({ packageId, domainTypeId: typeId }),
      })
    }
    case 'importSourceUnreachable':
    case 'importNotFound':
    case 'importBroken':
      return t(`pages:relations.issue.${diagnostic.kind}`, {
        resource: names.subject(subject),
        type: names.type(diagnostic.type),
        source: own,
        package: packageName(diagnostic.type.packageId),
      })
    case 'importAmbiguous':
      return t('pages:relations.issue.importAmbiguous', {
        resource: names.subject(subject),
        type: names.type(diagnostic.type),
        packages: listed(diagnostic.candidates),
      })
    case 'typeNameCollision':
      // The finding has the name of the type already, so it is used as it is and not looked up.
      // The same holds for the two kinds that follow.
      return t('pages:relations.issue.typeNameCollision', { type: diagnostic.typeName, source: own })
    case 'importNameAmbiguous':
    case 'importNameUnresolved':
      return t(`pages:relations.issue.${diagnostic.kind}`, {
        type: diagnostic.typeName,
        source: own,
        packages: listed(diagnostic.via),
      })
    default:
      // Once every kind has its case, nothing is left for this branch. A kind added to the union
      // without one shows up here as a type error.
      return assertNever(diagnostic)
  }
}
