import { setLocalizedDisplay, updateMetadata } from '#core/model/domain-types/domain-type-edits.ts'
import { updateProjectPackage } from '#core/model/project/edits/project-revisions.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { LocalizedDisplayDto } from '#core/values/types/localized-display.ts'
import { type DomainTypeCommand, requireDomainType, typeNameFrom, withDomainType } from './command-input.ts'
import { type TypeNameFollower, withFollowingNames } from './follow-type-name.ts'
import { admitIdentity } from './identity-conflict.ts'
import { type SingleEntryRowMoves, withSingleEntryRow } from './single-entry-rows.ts'

/** Absent members stay. */
export type DomainTypeUpdate = {
  readonly name?: string
  readonly singleEntry?: boolean
  /** Texts that change; a blank one is taken away. */
  readonly localizedDisplay?: LocalizedDisplayDto
}

type DomainTypeUpdated = {
  /** Other declarations that got the new name too. */
  readonly followers: readonly TypeNameFollower[]
  /** There when the only row of the type got another id. */
  readonly rowMoves?: SingleEntryRowMoves
}

export const updateDomainTypeInPackage =
  ({
    typeId,
    update,
  }: {
    readonly typeId: DomainTypeId
    readonly update: DomainTypeUpdate
  }): DomainTypeCommand<DomainTypeUpdated> =>
  ({ pkg, project }) => {
    const current = requireDomainType(pkg, typeId)
    if (current.kind === 'failure') return current
    const edited = withDomainType(pkg, typeId, (type) => {
      const input = Result.combine({
        name: () => (update.name === undefined ? Result.success(type.name) : typeNameFrom(update.name, pkg, typeId)),
        display: () =>
          Result.mapError(type.localizedDisplay.withTexts(update.localizedDisplay ?? {}), toApplicationError),
      })
      return Result.map(input, ({ name, display }) =>
        setLocalizedDisplay(updateMetadata(type, { name, singleEntry: update.singleEntry }), display),
      )
    })
    if (edited.kind === 'failure') return edited
    const updated = Result.mapError(updateProjectPackage(project, pkg.id, edited.value), toApplicationError)
    if (updated.kind === 'failure') return updated
    const { name: oldName, singleEntry } = current.value
    const newName = edited.value.domainTypes.get(typeId)?.name ?? oldName
    const isNew = update.singleEntry === true && !singleEntry
    if (newName === oldName && !isNew) return Result.success({ project: updated.value, result: { followers: [] } })
    const declaration = { packageId: pkg.id, domainTypeId: typeId }
    const named =
      newName === oldName
        ? Result.success({ project: updated.value, followers: [] })
        : withFollowingNames({ before: project, after: updated.value, declaration, oldName, newName })
    if (named.kind === 'failure') return named
    const { followers } = named.value
    const admitted = isNew ? admitIdentity(project, named.value.project, declaration) : Result.success()
    if (admitted.kind === 'failure') return admitted
    const type = project.typeIndex.rowTypeOf(declaration)
    const rows = withSingleEntryRow({ project: named.value.project, type, isNew })
    return Result.map(rows, ({ project: moved, rowMoves }) => ({
      project: moved,
      result: { followers, ...(rowMoves && { rowMoves }) },
    }))
  }
