import { useSearchParams } from 'react-router'
import { PackageId } from '#core/values/names/identifiers.ts'

/** The package that defines the type, when the address of a table names it. */
export function useRowOwnerParam(): PackageId | undefined {
  const owner = useSearchParams()[0].get('owner')
  return owner === null ? undefined : PackageId.trusted(owner)
}
