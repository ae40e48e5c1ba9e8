import { useMemo } from 'react'
import {
  type ActionPropertyTransformChange,
  updateActionPropertyTransformsInPackage,
} from '#core/editing/domain-type/commands/action-transforms.ts'
import { renameInheritedPropertyInPackage } from '#core/editing/domain-type/commands/aliases.ts'
import {
  type CompositeKeyUpdate,
  type ElementKeyMember,
  setElementKeyMemberInPackage,
  updateDomainTypeCompositeKeyInPackage,
} from '#core/editing/domain-type/commands/composite-key.ts'
import {
  addDelegatedActionInPackage,
  type DelegatedActionInput,
  type DelegatedActionUpdate,
  removeDelegatedActionInPackage,
  updateDelegatedActionInPackage,
} from '#core/editing/domain-type/commands/delegated-actions.ts'
import { type DomainTypeUpdate, updateDomainTypeInPackage } from '#core/editing/domain-type/commands/metadata.ts'
import {
  addPropertyInPackage,
  type NewProperty,
  type PropertyOwner,
  type PropertyUpdate,
  removeOldValuesInPackage,
  reorderPropertiesInPackage,
  updatePropertyInPackage,
} from '#core/editing/domain-type/commands/properties.ts'
import { setDomainTypeSortInProject } from '#core/editing/domain-type/commands/sort.ts'
import { type Language, languageOf } from '#core/messages/language.ts'
import type { DomainTypeSort } from '#core/model/domain-types/domain-type-sort.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { useLanguage } from '#ui/kit/use-translate.ts'
import { runPackageCommand } from '#ui/shell/hooks/use-package-command.ts'
import { useRemainingIds } from '#ui/shell/notices/use-remaining-ids.ts'

type DomainTypeCommands = ReturnType<typeof commandsOf>

/** The edits of the types of a package; the same object until the package changes. */
export function useDomainTypeCommands(packageId: PackageId): DomainTypeCommands {
  const tellRemainingIds = useRemainingIds()
  const language = languageOf(useLanguage())
  return useMemo(() => commandsOf(packageId, language, tellRemainingIds), [packageId, language, tellRemainingIds])
}

function commandsOf(packageId: PackageId, language: Language, tellRemainingIds: ReturnType<typeof useRemainingIds>) {
  /** What sends it shows why it is refused. */
  const run = <Value>(command: PackageCommand<Value, ApplicationError>) =>
    runPackageCommand(packageId, command, { silent: true })
  /** A notice tells why it is refused. */
  const tell = <Value>(command: PackageCommand<Value, ApplicationError>) => runPackageCommand(packageId, command)
  return {
    updateDomainType(typeId: DomainTypeId, update: DomainTypeUpdate) {
      const updated = run(updateDomainTypeInPackage({ typeId, update }))
      // The only row of a type is called like the type.
      if (updated.kind === 'success') tellRemainingIds(updated.value.rowMoves?.moved ?? [])
      return updated
    },
    setSort: (typeId: DomainTypeId, sort: DomainTypeSort) => tell(setDomainTypeSortInProject({ typeId, sort })),
    updateCompositeKey: (typeId: DomainTypeId, update: CompositeKeyUpdate) =>
      run(updateDomainTypeCompositeKeyInPackage({ typeId, update })),
    setElementKeyMember: (member: ElementKeyMember) => tell(setElementKeyMemberInPackage(member)),
    addProperty: (owner: PropertyOwner, property: NewProperty) => run(addPropertyInPackage({ ...owner, property })),
    updateProperty: (owner: PropertyOwner, propertyId: PropertyId, update: PropertyUpdate) =>
      run(updatePropertyInPackage({ ...owner, propertyId, update, language })),
    reorderProperties: (owner: PropertyOwner, newOrder: readonly PropertyId[]) =>
      run(reorderPropertiesInPackage({ ...owner, newOrder })),
    addDelegatedAction: (typeId: DomainTypeId, action: DelegatedActionInput) =>
      tell(addDelegatedActionInPackage({ typeId, action })),
    updateDelegatedAction: (typeId: DomainTypeId, targetStableKey: string, update: DelegatedActionUpdate) =>
      run(updateDelegatedActionInPackage({ typeId, targetStableKey, update })),
    removeDelegatedAction: (typeId: DomainTypeId, stableKey: string) =>
      run(removeDelegatedActionInPackage({ typeId, stableKey })),
    updateActionPropertyTransforms: (typeId: DomainTypeId, transforms: readonly ActionPropertyTransformChange[]) =>
      tell(updateActionPropertyTransformsInPackage({ typeId, transforms })),
    removeOldValues: (type: PackageTypeKey) => run(removeOldValuesInPackage(type)),
    renameInheritedProperty: (typeId: DomainTypeId, sourcePropertyId: PropertyId, localName: string | null) =>
      run(renameInheritedPropertyInPackage({ typeId, sourcePropertyId, localName })),
  }
}
