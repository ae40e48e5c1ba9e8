/*
 * Picks, from the validation of the edited package, the finding about values of absent properties
 * that belongs to the type of this table, and hands it to `OldValues`.
 */
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { OldValues } from '#ui/pages/domain-type/properties/old-values.tsx'
import type { RowTable } from '#ui/pages/master-data-grid/use-row-table.ts'
import { usePackageValidation } from '#ui/shell/hooks/use-package-validation.ts'

/** Above the rows of a type that only others declare: elsewhere the page of the type has the old values. */
export function OldValuesOfRows({ table: { context, editPkg } }: { readonly table: RowTable }) {
  const { type, view, isEditable } = context
  const details = usePackageValidation(editPkg.id)?.details
  // One package can have such findings for several types, so the type of the rows has to match
  // too. It is optional, and is checked before the comparison.
  const isHere = ({ family, source }: Finding): boolean =>
    family === 'typeIssue' &&
    source.kind === 'valuesOfAbsentProperties' &&
    source.rowType !== undefined &&
    PackageTypeKey.equals(source.rowType, type)
  const finding = details?.findingsOf({ kind: 'package', packageId: editPkg.id }).find(isHere)
  // `OldValues` is drawn even without a finding. If it puts out nothing, the empty wrapper is
  // hidden, so its padding leaves no gap.
  return (
    <div className="shrink-0 px-4 py-2 empty:hidden">
      <OldValues finding={finding} packageId={editPkg.id} type={type} typeName={view.name} isEditable={isEditable} />
    </div>
  )
}
