import { createContext, type RefObject } from 'react'
import { useMeasured } from './use-measured.ts'

/** How much of the lower edge of a picture lies under the details, in pixels. */
export const CoveredHeight = createContext(0)

/** Nothing as long as the details stand beside the picture. */
export const useCoveredHeight = (details: RefObject<HTMLElement | null>): number =>
  useMeasured(details, coveringHeight) ?? 0

const coveringHeight = (details: HTMLElement): number =>
  getComputedStyle(details).position === 'absolute' ? details.offsetHeight : 0
