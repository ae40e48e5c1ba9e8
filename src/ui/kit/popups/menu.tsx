import { Check } from 'lucide-react'
import { DropdownMenu as Primitive } from 'radix-ui'
import {
  createContext,
  type ReactElement,
  type ReactNode,
  type Ref,
  useContext,
  useImperativeHandle,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import { classNames } from '#ui/kit/class-names.ts'
import { takeFreeFocus, useOnceGone } from '#ui/kit/dialogs/use-focus-return.ts'
import { moveInList } from './list-keys.ts'
import { MENU_BOX_CLASSES, MENU_ITEM_CLASSES, MENU_KEYS_CLASSES, MENU_SEPARATOR_CLASSES } from './menu-frame.ts'

type MenuProps = {
  /** The button that opens it; an icon alone needs an `aria-label`, which names the menu too. */
  trigger: ReactElement
  /** `MenuItem` and `MenuSeparator`. */
  children: ReactNode
  /** For a menu that also opens by other ways than its button. */
  open?: boolean
  onOpenChange?: (open: boolean) => void
  align?: 'start' | 'center' | 'end'
  /** In place of `align`: the point where the user asked for it. */
  at?: MenuPoint | undefined
  /** Where the button does not name it. */
  label?: string | undefined
  testId?: string
}

/** From the lower left corner of the button. */
export type MenuPoint = { readonly right: number; readonly down: number }

type Choose = (event: Event, act: () => void) => void

const ChoiceContext = createContext<Choose>((_, act) => act())

/** Drop-down menu. What was chosen runs when the button has the focus again, so that a dialog gives it back there. */
export function Menu({ trigger, children, open, onOpenChange, align = 'start', at, label, testId }: MenuProps) {
  const [ownOpen, setOwnOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  const entered = useRef(false)
  const change = (opens: boolean) => {
    setOwnOpen(opens)
    onOpenChange?.(opens)
  }
  const onceGone = useOnceGone(() => {
    entered.current = false
    takeFreeFocus(button.current)
  })
  return (
    // A modal menu would take the page's scroll bar away while it is open, and move everything.
    <Primitive.Root open={open ?? ownOpen} onOpenChange={change} modal={false}>
      <Primitive.Trigger asChild ref={button}>
        {trigger}
      </Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          ref={onceGone}
          align={at === undefined ? align : 'start'}
          alignOffset={at?.right}
          sideOffset={at?.down ?? 4}
          // Else it would be moved back to its button.
          sticky={at === undefined ? 'partial' : 'always'}
          collisionPadding={8}
          data-testid={testId}
          {...(label !== undefined && { 'aria-label': label, 'aria-labelledby': undefined })}
          onKeyDownCapture={moveInList}
          onFocus={(event) => {
            if (entered.current) return
            entered.current = true
            const present = event.currentTarget.querySelector<HTMLElement>('[role=menuitemradio][data-state=checked]')
            if (present === null) return
            // Else the first item would take the focus.
            event.preventDefault()
            present.focus()
          }}
          // It is back already, or where the user has gone on to type.
          onCloseAutoFocus={(event) => event.preventDefault()}
          className={classNames(MENU_BOX_CLASSES, 'max-h-(--radix-dropdown-menu-content-available-height)')}
        >
          <ChoiceContext
            value={(event, act) => {
              // The library would close the menu in its own time, and the next keys would go nowhere.
              event.preventDefault()
              flushSync(() => change(false))
              button.current?.focus()
              act()
            }}
          >
            {children}
          </ChoiceContext>
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}

type SharedMenuProps = Omit<MenuProps, 'trigger'> & {
  /** The one that it opens at, and that gets the focus back. */
  button: HTMLElement | null
}

/** One menu for the buttons of all rows of a list: one for each row would take longer to draw than the rows. */
export function SharedMenu({ button, ...props }: SharedMenuProps) {
  return <Menu {...props} trigger={<ButtonElsewhere button={button} />} />
}

/** For the `trigger` of a popup that is shared by the buttons of several rows. */
export function ButtonElsewhere({ button, ref }: { button: HTMLElement | null; ref?: Ref<HTMLElement | null> }) {
  useImperativeHandle<HTMLElement | null, HTMLElement | null>(ref ?? null, () => button, [button])
  return null
}

type MenuItemProps = {
  children: ReactNode
  /** What the entry means, for those who do not know its name. */
  hint?: string
  onSelect: () => void
  disabled?: boolean
  /** Turns red under pointer and focus. */
  destructive?: boolean
  /** Does the same without the menu, as the keyboard is labelled. */
  shortcut?: string
  testId?: string
}

export function MenuItem(props: MenuItemProps) {
  const { children, hint, onSelect, disabled, destructive = false, shortcut, testId } = props
  const choose = useContext(ChoiceContext)
  return (
    <Primitive.Item
      disabled={disabled}
      onSelect={(event) => choose(event, onSelect)}
      data-testid={testId}
      className={classNames(MENU_ITEM_CLASSES, destructive && 'data-highlighted:text-destructive')}
    >
      {children}
      <ChoiceHint>{hint}</ChoiceHint>
      {shortcut !== undefined && <kbd className={MENU_KEYS_CLASSES}>{shortcut}</kbd>}
    </Primitive.Item>
  )
}

export function MenuSeparator() {
  return <Primitive.Separator className={MENU_SEPARATOR_CLASSES} />
}

type MenuChoicesProps = {
  /** Heads the choices. */
  label: string
  value: string | undefined
  onChoose: (value: string) => void
  choices: readonly MenuChoice[]
  testId?: string
}

type MenuChoice = {
  readonly value: string
  readonly label: string
  /** What a label means that not everybody knows. */
  readonly hint?: string | undefined
  readonly disabled?: boolean
}

/** One of several values. The menu opens at the present one, also where several groups share it. */
export function MenuChoices({ label, value, onChoose, choices, testId }: MenuChoicesProps) {
  const choose = useContext(ChoiceContext)
  return (
    <Primitive.RadioGroup value={value ?? ''} aria-label={label}>
      <Primitive.Label className="px-2 pt-1.5 pb-0.5 text-muted text-sm">{label}</Primitive.Label>
      {choices.map((choice) => (
        <Primitive.RadioItem
          key={choice.value}
          value={choice.value}
          disabled={choice.disabled}
          onSelect={(event) => choice.value !== value && choose(event, () => onChoose(choice.value))}
          data-testid={testId === undefined ? undefined : `${testId}-${choice.value}`}
          className={CHOICE_CLASSES}
        >
          <ChoiceTick />
          {choice.label}
          <ChoiceHint>{choice.hint}</ChoiceHint>
        </Primitive.RadioItem>
      ))}
    </Primitive.RadioGroup>
  )
}

type MenuTickProps = { children: ReactNode; checked: boolean; onToggle: () => void; testId?: string }

/** Something that holds or does not hold, beside the choices. */
export function MenuTick({ children, checked, onToggle, testId }: MenuTickProps) {
  const choose = useContext(ChoiceContext)
  return (
    <Primitive.CheckboxItem
      checked={checked}
      onSelect={(event) => choose(event, onToggle)}
      data-testid={testId}
      className={CHOICE_CLASSES}
    >
      <ChoiceTick />
      {children}
    </Primitive.CheckboxItem>
  )
}

const ChoiceHint = ({ children }: { children: string | undefined }) =>
  children !== undefined && <span className="ml-auto pl-4 text-muted text-sm">{children}</span>

const CHOICE_CLASSES = `relative pl-7 ${MENU_ITEM_CLASSES}`

const ChoiceTick = () => (
  <Primitive.ItemIndicator className="absolute left-1.5">
    <Check aria-hidden="true" className="size-4 text-accent" />
  </Primitive.ItemIndicator>
)
