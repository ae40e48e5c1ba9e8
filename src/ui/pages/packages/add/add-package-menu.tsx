/*
 * Shows the button that opens the ways to get a package and hands the chosen one to onChoose; it
 * adds nothing itself. The caller tells through isAdding that an addition is running.
 */
import { ChevronDown, Plus } from 'lucide-react'
import { Button } from '#ui/kit/button.tsx'
import { Menu, MenuItem, MenuSeparator } from '#ui/kit/popups/menu.tsx'
import { useStillBusy } from '#ui/kit/status/use-still-busy.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

/** Ways to get a package. */
export type PackageOrigin = 'create' | 'feature' | 'registry' | 'github' | 'folder'

type AddPackageMenuProps = {
  readonly offersFeatures: boolean
  /** A package is on its way that no dialog tells of. */
  readonly isAdding: boolean
  readonly onChoose: (origin: PackageOrigin) => void
}

export function AddPackageMenu({ offersFeatures, isAdding, onChoose }: AddPackageMenuProps) {
  const t = useTranslate()
  const isSlow = useStillBusy(isAdding)
  // While an addition runs, only 'create' can still be chosen. The origin also forms the
  // translation key and the test id, so 'github' reads pages:packages.addMenu.github and gets
  // add-github; a new origin needs a text under its own name.
  const item = (origin: PackageOrigin) => (
    <MenuItem onSelect={() => onChoose(origin)} disabled={isAdding && origin !== 'create'} testId={`add-${origin}`}>
      {t(`pages:packages.addMenu.${origin}`)}
    </MenuItem>
  )
  return (
    <Menu
      align="end"
      testId="add-package-menu"
      trigger={
        <Button size="small" aria-busy={isAdding} testId="add-package">
          <Plus aria-hidden="true" />
          {t(isSlow ? 'pages:packages.adding' : 'pages:packages.add')}
          <ChevronDown aria-hidden="true" />
        </Button>
      }
    >
      {item('create')}
      {offersFeatures && item('feature')}
      <MenuSeparator />
      {item('registry')}
      {item('github')}
      {item('folder')}
    </Menu>
  )
}
