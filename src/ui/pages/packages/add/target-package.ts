import { z } from 'zod'
import { withNewPackage } from '#core/editing/packages/package-commands.ts'
import type { Translate } from '#core/messages/translator.ts'
import { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { nameSchema } from '#ui/kit/fields/name-schema.ts'
import { suggestedPackageId } from './suggested-package-id.ts'

/** The user's own package that declares the dependency on what is added. */
export type TargetPackage =
  | { readonly kind: 'present'; readonly packageId: PackageId }
  /** There was none, and it comes with what is added. */
  | { readonly kind: 'new'; readonly name: string }

export type OwnPackage = { readonly id: PackageId; readonly name: string }

/** The package whose line has the focus stands first, else the one that has got something before. */
export const likelyTargetsFirst = (
  ownPackages: readonly OwnPackage[],
  focusedId: string | undefined,
  lastTargetId: PackageId | undefined,
): readonly OwnPackage[] => {
  const first = ownPackages.some(({ id }) => id === focusedId) ? focusedId : lastTargetId
  return ownPackages.toSorted((a, b) => Number(b.id === first) - Number(a.id === first))
}

/** Fields of every form that adds something for an own package. */
export type TargetValues = {
  readonly targetPackageId: string
  readonly newPackageName: string
}

export const firstTargetValues = ([first]: readonly OwnPackage[]): TargetValues => ({
  targetPackageId: first?.id ?? '',
  newPackageName: '',
})

export const targetShape = (t: Translate, ownPackages: readonly OwnPackage[]) => ({
  targetPackageId: z.string(),
  newPackageName: ownPackages.length === 0 ? nameSchema(t) : z.string(),
})

export const targetOf = ({ targetPackageId, newPackageName }: TargetValues): TargetPackage =>
  targetPackageId === ''
    ? { kind: 'new', name: newPackageName }
    : { kind: 'present', packageId: PackageId.trusted(targetPackageId) }

/** The project in which the target exists. */
export function withTargetPackage(
  project: Project,
  target: TargetPackage,
): Result<{ readonly project: Project; readonly targetPackageId: PackageId }, ApplicationError> {
  if (target.kind === 'present') return Result.success({ project, targetPackageId: target.packageId })
  const targetPackageId = PackageId.trusted(suggestedPackageId(target.name, project.packages.keys()))
  const created = Package.createLocal(targetPackageId, PackageName.trusted(target.name))
  return Result.map(withNewPackage(project, created), (edited) => ({
    project: edited,
    targetPackageId,
  }))
}
