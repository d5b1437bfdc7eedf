/*
 * Joins a button that acts at once with an arrow that opens a menu of explained options. The
 * parent owns the choice: `chosen` comes in, a press on the button calls onPress with the current
 * value, and a pick in the menu calls onChoose. Whether the menu is open is kept here, and the
 * menu exists only while it is open. It closes itself as a browser popover and then reports back
 * through onClose.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import { showBelow } from '../../frame/menus/showBelow.tsx';
import { Icon } from '../../look/Icon.tsx';

interface SplitButtonOption<Value extends string> {
  readonly value: Value;
  readonly label: string;
  readonly description?: string | undefined;
  readonly warning?: string | undefined;
  /**
   * A disabled option stays visible in the menu, but can't be picked or reached with the arrow
   * keys.
   */
  readonly isDisabled?: boolean;
}

interface SplitButtonProps<Value extends string> {
  /** The label of the part that opens the list. */
  readonly label: string;
  readonly options: readonly SplitButtonOption<Value>[];
  /**
   * May be undefined or name an option that isn't enabled; the button then falls back to the first
   * enabled one.
   */
  readonly chosen: Value | undefined;
  readonly isPrimary?: boolean;
  /** Whether the button itself can be pressed. Otherwise only the list can be opened. */
  readonly isReady?: boolean;
  /**
   * Only reports the pick. The button shows it once the parent passes it back as `chosen`.
   */
  readonly onChoose: (value: Value) => void;
  readonly onPress: (value: Value) => void;
}

/** A button that does one of several things, and a list that says what each of them means. */
export const SplitButton = <Value extends string>(props: SplitButtonProps<Value>) => {
  const { label, options, chosen, isPrimary = false, isReady = true, onChoose, onPress } = props;
  const group = useRef<HTMLDivElement>(null);
  const [isOpen, setOpen] = useState(false);
  const enabled = options.filter(({ isDisabled }) => !isDisabled);
  // With options a, b and c, where b is chosen but disabled, a becomes current. If none is enabled
  // there is no current option: the button is disabled and merely shows the label of the first
  // one.
  const current = enabled.find(({ value }) => value === chosen) ?? enabled[0];
  const className = isPrimary ? 'button primary' : 'button';
  return (
    <div ref={group} className="git-split-button" role="group" aria-label={label}>
      <button
        type="button"
        className={className}
        disabled={!current || !isReady}
        onClick={() => current && onPress(current.value)}
      >
        {(current ?? options[0])?.label}
      </button>
      {options.length > 1 && (
        <button
          type="button"
          className={className}
          aria-label={label}
          title={label}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          <Icon name="chevronDown" />
        </button>
      )}
      {isOpen && (
        <ExplainedMenu
          anchor={group}
          options={options}
          chosen={current?.value}
          onChoose={onChoose}
          onClose={() => setOpen(false)}
        />
      )}
    </div>
  );
};

interface ExplainedMenuProps<Value extends string> extends Pick<
  SplitButtonProps<Value>,
  'options' | 'chosen' | 'onChoose'
> {
  /**
   * The whole group and not only the arrow, so the menu is placed under both buttons.
   */
  readonly anchor: { readonly current: HTMLElement | null };
  readonly onClose: () => void;
}

const ExplainedMenu = <Value extends string>(props: ExplainedMenuProps<Value>) => {
  const { anchor, options, chosen, onChoose, onClose } = props;
  const menu = useRef<HTMLDivElement>(null);
  // Read from the document at each call, so that it fits the options that are enabled at that
  // moment.
  const listItems = () => [...(menu.current?.querySelectorAll<HTMLElement>('button:enabled') ?? [])];
  // Runs when the menu has been added and before the browser paints. The menu must be shown first,
  // because a button inside a hidden popover can't take the focus.
  useLayoutEffect(() => {
    if (!menu.current || !anchor.current) return;
    showBelow(menu.current, anchor.current);
    listItems()[0]?.focus();
  }, [anchor]);
  const walk = (step: number) => {
    const items = listItems();
    const index = items.findIndex((item) => item === document.activeElement);
    // Goes round at both ends. With 3 items, down from the last gives (2 + 1 + 3) % 3 = 0, and up
    // from the first gives (0 - 1 + 3) % 3 = 2. Without the added length the second would be -1.
    // With no items nothing gets the focus.
    items[(index + step + items.length) % items.length]?.focus();
  };

  return (
    <div
      ref={menu}
      className="menu git-explained-menu"
      role="menu"
      popover="auto"
      // The browser closes it on Escape and on a press elsewhere, and gives the focus back.
      onToggle={({ newState }) => newState === 'closed' && onClose()}
      onKeyDown={(event) => {
        const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
        // Other keys are left to the browser, so Enter still presses the focused button and Escape
        // still closes the menu.
        if (!step) return;
        event.preventDefault();
        walk(step);
      }}
    >
      {options.map(({ value, label, description, warning, isDisabled }) => (
        <button
          key={value}
          type="button"
          className="menu-item"
          role="menuitemradio"
          aria-checked={value === chosen}
          disabled={isDisabled}
          onClick={() => {
            // Closing comes first, so the focus has gone back before the choice is carried out.
            // The toggle event that follows makes the parent remove the menu.
            menu.current?.hidePopover();
            onChoose(value);
          }}
        >
          {value === chosen ? <Icon name="check" /> : <i className="icon" />}
          <span>
            {label}
            {description && <small>{description}</small>}
            {warning && (
              <small>
                <Icon name="triangleAlert" className="icon warning" />
                {warning}
              </small>
            )}
          </span>
        </button>
      ))}
    </div>
  );
};
