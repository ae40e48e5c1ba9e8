import type { TransformValidationError } from '#core/transforms/transform-checks/transform-validation-error.ts'
import type { TypeIssue, UnhostedRows } from '#core/validation/types/type-issues.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { WordedFinding } from './place-of.ts'

/** The package on which the one that is told would have to depend. */
export function neededDependencyOf({ family, source }: WordedFinding): PackageId | undefined {
  switch (family) {
    case 'typeDefinition':
      return source.kind === 'refTargetUnreachable' ? source.definerPackage?.packageId : undefined
    case 'typeIssue':
      return packageBehindIssue(source)
    case 'cell':
      return source.cause.kind === 'refTargetOutsideDependencies'
        ? source.cause.authorPackages[0]?.packageId
        : undefined
    case 'package':
      if (source.kind === 'dependencyNotDeclared') return source.package.packageId
      return source.kind === 'unhostedRow' ? packageBehindRows(source.row) : undefined
    case 'actionTransform':
      return source.kind === 'issue' ? packageBehindCall(source.issue.error) : undefined
    case 'masterData': {
      if (source.kind !== 'bindingError' && source.kind !== 'bindingWarning') return undefined
      const { issue } = source
      if ('transformError' in issue) return packageBehindCall(issue.transformError)
      const isCall = issue.kind === 'sourceStateWarning' && issue.code === 'transformNotFound'
      return isCall && issue.reason === 'packageNotInDependencyClosure' ? issue.transformPackageId : undefined
    }
    default:
      return undefined
  }
}

function packageBehindIssue(issue: TypeIssue | UnhostedRows['issue']): PackageId | undefined {
  if (issue.kind === 'overlayOutsideDependencies') return issue.author.packageId
  if (issue.kind !== 'overlaySourceUnresolved') return undefined
  const isThere = issue.cause === 'directSourceMissing' && issue.sourceType.kind === 'resolved'
  return isThere ? issue.sourcePackage.packageId : undefined
}

function packageBehindRows({ type, typeLabel, issue }: UnhostedRows): PackageId | undefined {
  const isOutOfReach =
    issue.kind === 'rowTypeUnreadable'
      ? issue.reason === 'ownerOutsideDependencies'
      : issue.kind === 'overlayInstanceOrphaned' && typeLabel.kind === 'resolved'
  return isOutOfReach ? type.packageId : packageBehindIssue(issue)
}

const packageBehindCall = (error: TransformValidationError): PackageId | undefined =>
  error.kind === 'targetPackageNotInClosure' ? error.targetPackageId : undefined
