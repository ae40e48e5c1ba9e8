import type { Catalog } from '#core/catalog/catalog.ts'
import type { HostRows } from '#core/deploy/rows/host-rows.ts'
import type { ViewerRow } from '#core/deploy/rows/views/viewer-rows.ts'
import type { Language } from '#core/messages/language.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import type { AuthoredDomainInstance, AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { DanglingHolder, RowHolder } from '#core/rows/composition/id-changes/followed-package.ts'
import type { RowMove } from '#core/rows/composition/id-changes/id-changes.ts'
import type { OverlayRecord } from '#core/rows/composition/row-composition.ts'
import { type AuthoredRowTarget, type OverlayRowTarget, RowKey } from '#core/rows/identity/row-key.ts'
import type { PropertyIdCondition } from '#core/values/conditions/property-id-condition.ts'
import type { Requirement } from '#core/values/conditions/requirement.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { StepRefusal } from '#core/values/errors/display-error.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { type BrandedText, brandText } from '#core/values/names/branded-text.ts'
import type { DomainTypeId, DomainTypeInstanceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'
import type { ActionPropertyKind, PropertyType } from '#core/values/types/property-type.ts'

/**
 * The grid draws a row under it, whatever becomes of its id. The other two keys of a row: `RowKey` changes with its id,
 * `AuthoredValueRowKey` names what a package stores.
 */
export type DrawnRowKey = BrandedText<'DrawnRowKey'>

export const DrawnRowKey = {
  authored: (rowKey: AuthoredValueRowKey): DrawnRowKey => brandText(rowKey),

  of: (target: ViewerRow['sourceTarget']): DrawnRowKey =>
    target.kind === 'authored'
      ? DrawnRowKey.authored(target.rowKey)
      : brandText([target.packageId, target.rowKey, target.variantPackageId ?? ''].join('|')),
}

/** An id as it was typed; a command checks it. */
export type GridInstanceId = BrandedText<'GridInstanceId'>

export const GridInstanceId = {
  trusted: (text: string): GridInstanceId => brandText(text),
  fromInstanceId: (id: DomainTypeInstanceId): GridInstanceId => brandText(id),
}

/** The row that an edit of cells addresses. With an overlay target, its values are changes to another package's row. */
export type GridRowOperationTarget = {
  readonly rowKey: RowKey
  readonly sourceTarget: ViewerRow['sourceTarget']
  readonly overlayTarget?: OverlayRowTarget
}

export const GridRowOperationTarget = {
  /** Of a row with all that the grid knows about it. */
  of: ({ rowKey, sourceTarget, overlayTarget }: GridRowOperationTarget): GridRowOperationTarget => ({
    rowKey,
    sourceTarget,
    ...(overlayTarget === undefined ? {} : { overlayTarget }),
  }),

  authored: (target: AuthoredRowTarget): GridRowOperationTarget => ({
    rowKey: RowKey.encode(target),
    sourceTarget: target,
  }),
}

/** Why nobody can write into a whole column. */
export type ColumnLock =
  /** There is no package to write into. */
  | 'packageReadOnly'
  /** Ids follow from the key of the type. */
  | 'computedId'
  | 'replacedByTransform'

/** Why nobody can write into a cell. */
export type CellLock = ColumnLock | 'hiddenRow' | 'disputedRow' | 'foreignId' | 'conditionNotMet'

/** The language of a label; names in code have none. */
export type ColumnTitle = { readonly text: string; readonly language?: Language | undefined }

/** A property of the type as planners read it; the column of ids has the key `RESERVED_ID`. */
export type GridColumn = {
  readonly key: PropertyId
  readonly name: string
  /** What people call it, in any language. */
  readonly labels?: readonly string[]
  /** What tables show above it: first this one, then those of the other mode and languages, in one order for all columns. */
  readonly titles?: readonly ColumnTitle[]
  readonly propertyType: PropertyType
  readonly lock?: ColumnLock
  readonly requirement: Requirement
  /** The column has a value only in rows that meet it. */
  readonly condition?: PropertyIdCondition
}

/** What the type fixes about the ids of its rows: the only row of a type may have a given one. */
export type RowIdLock = { readonly fixedId?: DomainTypeInstanceId }

export type RowPosition =
  { readonly kind: 'head' } | { readonly kind: 'after'; readonly anchor: GridRowOperationTarget['sourceTarget'] }

/** Null takes a value away; in another package's row it is stored as a change to null. */
export type SetValueChange = {
  readonly type: 'SET_VALUE'
  readonly target: GridRowOperationTarget
  readonly instanceId: GridInstanceId
  readonly propertyId: string
  readonly newValue: StaticValue
  /** The change is refused when the cell holds something else by then. */
  readonly expectedValue?: StaticValue
}

export type ResetOverrideChange = {
  readonly type: 'RESET_OVERRIDE'
  readonly overlayTarget: OverlayRowTarget
  readonly propertyId: string
}

export type GridRename = {
  readonly oldInstanceId: GridInstanceId
  readonly newInstanceId: GridInstanceId
  readonly target: AuthoredRowTarget
}

/** Ids and row keys are chosen before the command, because it runs again over a project that changed on disk. */
export type GridNewRow = {
  readonly instanceId: GridInstanceId
  readonly rowKey: AuthoredValueRowKey
  /** By property id. */
  readonly values: Readonly<Record<string, StaticValue>>
  readonly position?: RowPosition
}

export type PlacedRow = { readonly target: AuthoredRowTarget; readonly position?: RowPosition }

/** An edit of the rows of one type. It is plain data, so that it can be kept and run again. */
export type GridCommandPayload =
  | { readonly type: 'BATCH_UPDATE'; readonly changes: readonly (SetValueChange | ResetOverrideChange)[] }
  /** Renames first, then values. */
  | {
      readonly type: 'PASTE_CELLS'
      readonly renames: readonly GridRename[]
      readonly changes: readonly SetValueChange[]
      /** Lines of the pasted table for which there was no row. */
      readonly newRows?: GridNewRows
    }
  | { readonly type: 'RESET_ALL_OVERRIDES'; readonly overlayTarget: OverlayRowTarget }
  | ({ readonly type: 'RENAME_INSTANCE' } & GridRename)
  | ({ readonly type: 'ADD_ROWS' } & GridNewRows)
  | {
      readonly type: 'DELETE_ROWS'
      readonly rows: readonly PlacedRow[]
      readonly suppress?: readonly OverlayRowTarget[]
    }
  | { readonly type: 'SUPPRESS_ROW' | 'UNSUPPRESS_ROW'; readonly overlayTarget: OverlayRowTarget }
  /** Whatever the package changes in these rows, also when they are gone. */
  | { readonly type: 'DELETE_CHANGES'; readonly overlayTargets: readonly OverlayRowTarget[] }

export type GridNewRows = {
  readonly destination: { readonly type: PackageTypeKey }
  readonly rows: readonly [GridNewRow, ...GridNewRow[]]
}

/** The declaration under which rows are read and judged, in one revision of the project. */
export type InstanceDefinitionScope = {
  readonly project: Project
  /** The edited package. */
  readonly packageId: PackageId
  readonly domainTypeId: DomainTypeId
  readonly definitionPackageId?: PackageId
  /** Absent when nothing declares the type. */
  readonly definition?: { readonly pkg: Package; readonly domainType: DomainType }
}

/** What the steps of a command share; each step sees what those before it did. */
export type GridCommandScope = {
  readonly pkg: Package
  readonly catalog: Catalog
  readonly type: PackageTypeKey
  readonly definition: InstanceDefinitionScope
  /** There when another package declares the type: the rows that the edited package sees. */
  readonly hostRows?: HostRows
}

/** Why a text or a deletion does not become the value of a cell. Known before a command is built. */
export type GridCellRefusal =
  | { readonly kind: 'columnReadOnly' | 'columnReadOnlyNotClearable'; readonly column: string; readonly lock: CellLock }
  | { readonly kind: 'listNotPastable' | 'inlineListNotPastable' | 'inlineNotPastable' }
  | { readonly kind: 'listNotClearable' | 'inlineListNotClearable' }
  | { readonly kind: 'actionNotPastable'; readonly actionKind: ActionPropertyKind }
  | { readonly kind: 'invalidEnum'; readonly value: string }
  | {
      readonly kind: 'textUnreadable'
      readonly value: string
      readonly primitiveType: Exclude<PrimitiveType, 'string'>
    }
  /** "1,5" is not 15. */
  | { readonly kind: 'decimalComma'; readonly value: string }
  /** A spreadsheet has cut digits off, or JavaScript would round the number. */
  | { readonly kind: 'wholeNumberInexact'; readonly value: string }
  | { readonly kind: 'wholeNumberTooLarge'; readonly value: string }
  /** "8/1/2026" is another day in each country. */
  | { readonly kind: 'dateOrderUnclear'; readonly value: string }
  | { readonly kind: 'idNotClearable' }
  | {
      readonly kind: 'idNotClearableSingleEntry' | 'idNotClearableSingleEntryDrift'
      readonly fixedId: DomainTypeInstanceId
    }
  /** An earlier line of the same table has it. */
  | { readonly kind: 'idPastedTwice'; readonly id: string }
  /** More lines than rows were selected. */
  | { readonly kind: 'lineOutsideSelection' }
  /** The pasted table is wider than what stands to the right of its first cell. */
  | { readonly kind: 'columnOutsideTable' }
  /** The titles of the pasted table name it. */
  | { readonly kind: 'unknownColumn'; readonly title: string }

/** A cell that kept its value, for who is led there. */
export type KeptCell = { readonly rowKey: DrawnRowKey; readonly propertyId: PropertyId }

export type GridCommandDiagnostic =
  | { readonly kind: 'row'; readonly rowKey: AuthoredValueRowKey; readonly error: ApplicationError }
  | {
      readonly kind: 'cell'
      readonly error: ApplicationError | { readonly kind: 'cellChangedBeforeClear' }
      /** Positions in the changes of the payload. */
      readonly originalIndices: readonly number[]
    }

/** What an applied edit broke elsewhere, or could not take along. */
export type GridNotice =
  /** References that led to a row before and lead nowhere now. */
  | {
      readonly kind: 'referencesLost'
      readonly targetType: PackageTypeKey
      readonly references: readonly (RowHolder & {
        readonly packageId: PackageId
        readonly propertyId: PropertyId
        readonly refId: string
      })[]
      /** The step that would bring the rows back. */
      readonly takeBack?: 'undo' | 'redo'
    }
  /** Changes of other packages that have no effect any more. */
  | { readonly kind: 'overlaysWithoutEffect'; readonly overlays: readonly OverlayRecord[] }
  /** Rows of other packages whose keys name a renamed row and keep its former id. */
  | { readonly kind: 'keysLeftBehind'; readonly packageId: PackageId; readonly rows: readonly RowHolder[] }

export type RenamedRow = { readonly from: AuthoredRowTarget; readonly to: AuthoredRowTarget }

export type GridCommandResult = {
  readonly noop: boolean
  readonly renamedRows: readonly RenamedRow[]
  readonly diagnostics: readonly GridCommandDiagnostic[]
  readonly notices: readonly GridNotice[]
  readonly created: readonly PlacedRow[]
  readonly deleted: readonly PlacedRow[]
}

export type GridCommandFailure =
  | ApplicationError
  | StepRefusal<GridCommandDiagnostic>
  | { readonly kind: 'missingTypeId'; readonly commandType: GridCommandPayload['type'] }

export type GridCommandOutcome =
  | { readonly kind: 'refused'; readonly failure: GridCommandFailure }
  | {
      readonly kind: 'applied'
      readonly project: Project
      /** Absent when nothing changed. */
      readonly change?: InstanceRowsChange
      readonly result: GridCommandResult
    }

/** A value before and after; absent where the row had none. */
type ValueChanged = {
  readonly propertyId: PropertyId
  readonly before?: StaticValue
  readonly after?: StaticValue
}

/**
 * What a command changed in the rows of a package, and nothing else: a row that is put back whole would lose all that
 * others have written into it since.
 */
export type InstanceRowsChange = {
  readonly packageId: PackageId
  readonly created: readonly AuthoredDomainInstance[]
  readonly deleted: readonly AuthoredDomainInstance[]
  /** Also of rows whose keys hold a renamed one. References are not listed: they follow a rename back. */
  readonly renames: readonly RowMove[]
  /** Rows that named a new id before any row had it. They led nowhere and do not follow the rename back. */
  readonly danglingHolders: readonly DanglingHolder[]
  /** Rows whose ids follow from their keys only since the renames. They keep them when these are taken back. */
  readonly fittingRows: readonly AuthoredValueRowKey[]
  readonly values: readonly (ValueChanged & { readonly rowKey: AuthoredValueRowKey })[]
  readonly overrides: readonly (ValueChanged & { readonly target: OverlayRowTarget })[]
  readonly suppressions: readonly { readonly target: OverlayRowTarget; readonly after: boolean }[]
}

export type RestoredInstanceRows = {
  readonly project: Project
  /** What was taken back. Taking back this in turn makes it again. */
  readonly change: InstanceRowsChange
  readonly renamedRows: readonly RenamedRow[]
  readonly notices: readonly GridNotice[]
  /** Cells and rows that somebody has changed since, and that stay as they are. */
  readonly keptCount: number
}
