/*
 * Draws a small pill around its content, coloured by variant. The shape is the same for every
 * variant; only border, background and text colour come from the table.
 */
import type { ReactNode } from 'react'
import { classNames } from '#ui/kit/class-names.ts'

type BadgeVariant = 'destructive' | 'success' | 'outline'

/**
 * Typed by `BadgeVariant`, so a variant added there without classes here fails the type check.
 */
const VARIANT_CLASSES: Readonly<Record<BadgeVariant, string>> = {
  destructive: 'border-destructive/35 bg-destructive/8 text-destructive',
  success: 'border-success/35 bg-success/8 text-success',
  outline: 'border-border text-muted',
}

type BadgeProps = {
  variant: BadgeVariant
  children: ReactNode
  testId?: string
}

export function Badge({ variant, children, testId }: BadgeProps) {
  return (
    <span
      data-slot="badge"
      data-testid={testId}
      className={classNames(
        'inline-flex shrink-0 items-center gap-1 rounded-full border px-2 font-medium text-xs whitespace-nowrap',
        VARIANT_CLASSES[variant],
      )}
    >
      {children}
    </span>
  )
}
