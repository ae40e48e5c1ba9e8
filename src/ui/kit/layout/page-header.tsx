import { ArrowLeft, ChevronRight, Ellipsis } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { Button, buttonClassName } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { Menu } from '#ui/kit/popups/menu.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'

type PageHeaderProps = {
  /** What the page belongs to. Without an address it is only named; an arrow leaves more room for the title. */
  back?: { readonly label: string; readonly to: string | undefined; readonly isArrow?: boolean } | undefined
  /** A text, or the field in which it is changed. */
  title: ReactNode
  /** A few muted words behind the title, cut off first. */
  note?: string | undefined
  /** More of them, which stay whole as long as there is a letter of the note left to cut. */
  lastingNote?: string | undefined
  /** Such as a `FindingsButton`. */
  marks?: ReactNode
  actions?: ReactNode
  /** Entries of the menu behind the actions. */
  menu?: ReactNode
  testId?: string
}

/** One line at the top of every page, which nothing that comes and goes makes higher. */
export function PageHeader({ back, title, note, lastingNote, marks, actions, menu, testId }: PageHeaderProps) {
  const t = useTranslate()
  return (
    <header data-testid={testId} className="flex h-11 shrink-0 items-center gap-3 border-border border-b px-4">
      <div className="flex min-w-0 flex-1 items-center gap-2">
        {back !== undefined && (
          <>
            {back.to === undefined ? (
              <span title={back.label} className={BACK_CLASSES}>
                {back.label}
              </span>
            ) : (
              <Link
                to={back.to}
                title={back.label}
                aria-label={back.isArrow ? back.label : undefined}
                data-testid="page-back"
                className={classNames(back.isArrow ? ARROW_CLASSES : BACK_CLASSES, 'hover:text-foreground')}
              >
                {back.isArrow ? <ArrowLeft aria-hidden="true" /> : back.label}
              </Link>
            )}
            {!back.isArrow && <ChevronRight aria-hidden="true" className="size-4 shrink-0 text-muted" />}
          </>
        )}
        {typeof title === 'string' ? (
          <h1 title={title} className="min-w-0 truncate font-semibold text-lg">
            {title}
          </h1>
        ) : (
          // The text of a field stands where a plain title would.
          <h1 className="-mx-2 min-w-0 font-semibold text-lg">{title}</h1>
        )}
        {note !== undefined && (
          <span title={note} className="min-w-0 cut-first truncate text-muted">
            {note}
          </span>
        )}
        {lastingNote !== undefined && (
          <span
            title={lastingNote}
            className={classNames('min-w-0 truncate text-muted', note !== undefined && '-ml-1')}
          >
            {note !== undefined && '· '}
            {lastingNote}
          </span>
        )}
        {marks}
      </div>
      {(actions !== undefined || menu !== undefined) && (
        <div className="flex shrink-0 items-center gap-2">
          {actions}
          {menu !== undefined && (
            <Menu
              align="end"
              testId="page-menu"
              trigger={
                <Button variant="quiet" size="icon" aria-label={t('common:moreActions')} testId="open-page-menu">
                  <Ellipsis aria-hidden="true" />
                </Button>
              }
            >
              {menu}
            </Menu>
          )}
        </div>
      )}
    </header>
  )
}

const ARROW_CLASSES = `${buttonClassName('quiet', 'icon')} -ml-1 hover:bg-hover`
/** Cut after the note, and long before the title. */
const BACK_CLASSES = 'min-w-8 shrink-[9999] truncate rounded-sm text-muted transition-colors'
