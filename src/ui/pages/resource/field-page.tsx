import { type ReactNode, useEffect, useRef } from 'react'
import { useLocation, useNavigationType, useSearchParams } from 'react-router'
import { AppRoutes } from '#core/contract/app-routes.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { FOCUS_FALLBACK, focusFallback } from '#ui/kit/dialogs/use-focus-return.ts'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { FindingsButton } from '#ui/kit/status/findings-button.tsx'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { PAGE_ID } from '#ui/shell/navigation/focus-page.ts'
import { usePageScroll } from '#ui/shell/workspace/page-state.ts'
import { type FieldFinding, FieldFindingsContext } from './field-findings.ts'
import { type FieldGuide, FieldGuideContext } from './field-guide.ts'
import { type FindingGroup, FindingsColumn } from './findings-column.tsx'

type FieldPageProps = {
  title: ReactNode
  note?: string
  actions?: ReactNode
  menu?: ReactNode
  groups: readonly FindingGroup[]
  /** For the rows of the page. */
  ofFields: readonly FieldFinding[]
  guide: FieldGuide
  /** The same for the same thing, which is found again where it was scrolled to. */
  scrollKey: string
  /** The sections, whose rows are `FieldRow`s. */
  children: ReactNode
  testId: string
  headerTestId: string
}

/** A page of rows with fields: header, sections, and a column of findings that lead to the fields. */
export function FieldPage(props: FieldPageProps) {
  const { title, note, actions, menu, groups, ofFields, guide, scrollKey, children, testId, headerTestId } = props
  const { pkg } = usePackagePage()
  const packageName = usePackageDisplayNameLookup()(pkg.id) ?? pkg.name
  const lines = groups.flatMap((group) => group.lines)
  const countOf = (severity: string) => lines.filter((line) => line.severity === severity).length
  const scroll = usePageScroll(scrollKey)
  useAddressedField(guide)
  useFirstFaultyField(guide, ofFields)
  useFocusInPage()
  return (
    <>
      <PageHeader
        back={{ label: packageName, to: AppRoutes.resolvePackageBackUrl(pkg.id) }}
        title={title}
        note={note}
        marks={
          <FindingsButton
            errorCount={countOf('error')}
            warningCount={countOf('warning')}
            findings={lines}
            lineOf={(line) => line}
          />
        }
        actions={actions}
        menu={menu}
        testId={headerTestId}
      />
      <div className="flex min-h-0 flex-1">
        <main
          ref={scroll}
          {...{ [FOCUS_FALLBACK]: '' }}
          tabIndex={-1}
          data-testid={testId}
          className="min-w-0 flex-1 overflow-y-auto outline-none"
        >
          <FieldGuideContext value={guide}>
            <FieldFindingsContext value={ofFields}>
              <div ref={guide.attach}>{children}</div>
            </FieldFindingsContext>
          </FieldGuideContext>
        </main>
        <FindingsColumn groups={groups} />
      </div>
    </>
  )
}

/** The address may name a field; who follows the same link again is led there again. */
function useAddressedField(guide: FieldGuide): void {
  const { key } = useLocation()
  const [query] = useSearchParams()
  const scope = query.get('scope') ?? undefined
  const path = query.get('path')
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key tells that the link was followed again
  useEffect(() => {
    if (path !== null) queueMicrotask(() => guide.show(scope === undefined ? { path } : { scope, path }))
  }, [key, scope, path, guide])
}

/** What was pressed on the page before has gone with it. A dialog that closes with that page first gives the focus back. */
function useFocusInPage(): void {
  const { key } = useLocation()
  // biome-ignore lint/correctness/useExhaustiveDependencies: another page may be drawn in place of this one
  useEffect(() => {
    queueMicrotask(() => {
      const { activeElement, body } = document
      // Only inside of what scrolls do the keys scroll.
      if (activeElement === body || activeElement?.id === PAGE_ID) focusFallback()?.focus({ preventScroll: true })
    })
  }, [key])
}

/** Whoever has just made the thing of the page goes on in the first field that lacks something. */
function useFirstFaultyField(guide: FieldGuide, ofFields: readonly FieldFinding[]): void {
  const { key, state } = useLocation()
  const isNew = useNavigationType() === 'PUSH' && isPlainObject(state) && state.isNew === true
  const field = ofFields[0]?.field
  const ledFor = useRef<string>(undefined)
  useEffect(() => {
    if (!isNew) return
    // Whoever works on already, here or elsewhere, is led nowhere by what is found later.
    const stay = () => {
      ledFor.current = key
    }
    const onFocusIn = () => guide.hasFocus() && stay()
    // The second half of a double press that has made the thing meets no control.
    const onKeyDown = ({ key: pressed, target }: KeyboardEvent) => {
      if (pressed !== 'Enter' || target !== focusFallback()) stay()
    }
    const listening = new AbortController()
    const options = { capture: true, signal: listening.signal }
    document.addEventListener('focusin', onFocusIn, options)
    document.addEventListener('keydown', onKeyDown, options)
    document.addEventListener('pointerdown', stay, options)
    return () => listening.abort()
  }, [isNew, key, guide])
  useEffect(() => {
    if (!isNew || field === undefined || ledFor.current === key) return
    ledFor.current = key
    queueMicrotask(() => {
      if (!guide.hasFocus()) guide.show(field)
    })
  }, [isNew, field, key, guide])
}
