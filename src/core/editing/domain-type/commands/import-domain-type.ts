import { resolveImportSourceForPackage } from '#core/editing/packages/package-commands.ts'
import { importSourceRefusalToApplicationError } from '#core/model/project/import-source.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { DomainTypeCommand } from './command-input.ts'
import { withNewOverlay } from './new-overlay.ts'

type ImportedType = {
  /** Of the extension that is made. */
  readonly id: DomainTypeId
  /** As it was typed; else it is called like what it extends. */
  readonly localName?: string
  readonly directSourcePackageId: string
  readonly directSourceTypeId: string
}

/** Extends a type of a package on which this one depends. */
export const importDomainType =
  ({ id, localName, directSourcePackageId, directSourceTypeId }: ImportedType): DomainTypeCommand<DomainTypeId> =>
  ({ pkg, project }) => {
    const source = resolveImportSourceForPackage({
      project,
      pkg,
      sourcePackageId: directSourcePackageId,
      sourceTypeId: directSourceTypeId,
    })
    if (directSourcePackageId === pkg.id) {
      const refusal = { kind: 'packageNotReachable', packageId: pkg.id } as const
      return Result.failure(importSourceRefusalToApplicationError(refusal))
    }
    return Result.flatMap(source, ({ verifiedDirectSourcePackageId, verifiedDirectSourceTypeId }) => {
      const type = { packageId: verifiedDirectSourcePackageId, domainTypeId: verifiedDirectSourceTypeId }
      return Result.map(withNewOverlay(project, pkg, { id, source: type, name: localName }), (added) => ({
        project: added.project,
        result: id,
      }))
    })
  }
