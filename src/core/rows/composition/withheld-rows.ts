import type { PackageRef } from '#core/model/packages/package.ts'

/** How a package outside the dependencies keeps a row from being sent as a package sees it. */
export const ROW_WITHHOLDING_ORDER = ['hides', 'replaces', 'overridesKey'] as const

export type RowWithholding = (typeof ROW_WITHHOLDING_ORDER)[number]

export type WithholdingPackage = PackageRef & { readonly withholds: readonly RowWithholding[] }
