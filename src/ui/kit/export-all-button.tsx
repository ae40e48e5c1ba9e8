/*
 * Draws a full-width button with a download icon that leaves the export itself to the caller.
 */
import { Download } from 'lucide-react'
import { Button } from './button.tsx'
import { Tooltip } from './popups/tooltip.tsx'

type ExportAllButtonProps = {
  label: string
  /** Why it cannot be used now; shown only while it is disabled. */
  disabledReason?: string
  testId?: string
  disabled?: boolean
  onExportAll: () => void
}

export function ExportAllButton({
  label,
  disabledReason,
  testId,
  disabled = false,
  onExportAll,
}: ExportAllButtonProps) {
  const button = (
    <Button size="small" className="w-full" testId={testId} held={disabled} onClick={onExportAll}>
      <Download aria-hidden="true" />
      {label}
    </Button>
  )
  // An empty reason counts as none, so a disabled button then stands without a tooltip.
  return disabled && disabledReason ? <Tooltip content={disabledReason}>{button}</Tooltip> : button
}
