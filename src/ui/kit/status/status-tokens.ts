import { CircleAlert, CircleCheck, Info, type LucideIcon, TriangleAlert } from 'lucide-react'

export type Status = 'error' | 'warning' | 'info' | 'success'

export type AlertVariant = 'destructive' | 'warning' | 'info' | 'success'

type StatusToken = {
  readonly icon: LucideIcon
  readonly text: string
  readonly badge: string
  readonly dot: string
  readonly alertVariant: AlertVariant
}

/** Class names stand here in full, because the style sheet is made from the names found in the source. */
export const STATUS_TOKENS: Readonly<Record<Status, StatusToken>> = {
  error: {
    icon: CircleAlert,
    text: 'text-destructive',
    badge: 'border-destructive/35 bg-destructive/8 text-destructive',
    dot: 'bg-destructive',
    alertVariant: 'destructive',
  },
  warning: {
    icon: TriangleAlert,
    text: 'text-warning',
    badge: 'border-warning/35 bg-warning/8 text-warning',
    dot: 'bg-warning',
    alertVariant: 'warning',
  },
  info: {
    icon: Info,
    text: 'text-info',
    badge: 'border-info/35 bg-info/8 text-info',
    dot: 'bg-info',
    alertVariant: 'info',
  },
  success: {
    icon: CircleCheck,
    text: 'text-success',
    badge: 'border-success/35 bg-success/8 text-success',
    dot: 'bg-success',
    alertVariant: 'success',
  },
}

export const statusIcon = (status: Status): LucideIcon => STATUS_TOKENS[status].icon
export const statusTextClass = (status: Status): string => STATUS_TOKENS[status].text
export const statusBadgeClass = (status: Status): string => STATUS_TOKENS[status].badge

/** Severities of findings are statuses without "success". */
export type Severity = Exclude<Status, 'success'>

export const severityTextClass = (severity: Severity): string => STATUS_TOKENS[severity].text
