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
  const explains = disabled && disabledReason !== undefined && disabledReason !== ''
  const button = (
    <Button
      size="small"
      className="w-full"
      testId={testId}
      // A natively disabled button takes neither pointer nor focus, and its reason could not be read.
      disabled={disabled && !explains}
      aria-disabled={explains || undefined}
      onClick={explains ? undefined : onExportAll}
    >
      <Download aria-hidden="true" />
      {label}
    </Button>
  )
  return explains ? <Tooltip content={disabledReason}>{button}</Tooltip> : button
}
