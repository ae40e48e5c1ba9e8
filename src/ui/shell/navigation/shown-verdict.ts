import { create } from 'zustand'
import { isSameData } from '#core/values/json/static-value.ts'
import type { NavItem } from './nav-items.ts'

/** A dot, and what it says when it is pointed at. */
export type VerdictMark = {
  readonly status: 'error' | 'warning'
  readonly text: string
  readonly isCurrent: boolean
}

export type MarkedNavItem = NavItem<VerdictMark, VerdictMark | undefined>

type ShownVerdict = {
  readonly report: VerdictMark | undefined
  /** Of rows of the team alone. */
  readonly tables: VerdictMark | undefined
  readonly deploy: VerdictMark | undefined
  readonly generation: VerdictMark | undefined
  /** Only while something has to be corrected. */
  readonly tab: string | undefined
  /** Only after a check that has failed. */
  readonly onJudgeAgain: (() => void) | undefined
}

/** What sidebar and tab tell of the shown project. */
export const useShownVerdict = create<ShownVerdict>()(() => ({
  report: undefined,
  tables: undefined,
  deploy: undefined,
  generation: undefined,
  tab: undefined,
  onJudgeAgain: undefined,
}))

/** Nothing is drawn anew for the same verdict. */
export function showVerdict(verdict: ShownVerdict): void {
  if (!isSameData(useShownVerdict.getState(), verdict)) useShownVerdict.setState(verdict)
}
