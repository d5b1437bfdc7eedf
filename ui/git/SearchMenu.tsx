/*
 * Draws a button that opens a popover with a search field and a list of options, and reports the
 * chosen one to its owner. SearchMenu holds only whether the list is open. OpenList exists just
 * while it is, so the search text and the active row start afresh at each opening. The owner
 * supplies the options through getOptions, and where it searches elsewhere, onSearch tells it what
 * to look for and its next render brings the result. Pointer and keyboard share one active row.
 */
import {
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
  type KeyboardEvent,
  type ReactNode,
} from 'react';
import { getText } from '../../config/texts/getText.ts';
import { showBelow } from '../frame/menus/showBelow.tsx';
import { Icon, type IconName } from '../look/Icon.tsx';
import { LongList } from '../look/LongList.tsx';
import { LongName } from '../look/LongName.tsx';
import { useBusy } from '../look/useBusy.tsx';
import type { SearchOption } from './searchOption.ts';
import './searchMenu.css';

interface SearchMenuProps<Option extends SearchOption> {
  /** The label of the button that opens the list. */
  readonly label: string;
  /** On it: what is chosen. */
  readonly children: ReactNode;
  readonly className?: string;
  readonly isDisabled?: boolean;
  readonly placeholder?: string;
  /** Stands in place of a list without entries. */
  readonly whenEmpty?: string;
  readonly isSearchable?: boolean;
  /**
   * The value of the option chosen now, which gets the check mark. It does not decide which row is
   * active on opening.
   */
  readonly value?: string | undefined;
  /**
   * Called on each render of the open list with the text typed so far, so it has to answer at once
   * from what is already there.
   */
  readonly getOptions: (search: string) => readonly Option[];
  readonly onChoose: (option: Option) => void;
  /** For lists that are searched elsewhere, as by a provider. Also called when the list opens. */
  readonly onSearch?: (search: string) => void;
  readonly getIcon?: (option: Option) => IconName;
  /** Stands below the list. */
  readonly footer?: ReactNode;
  /** A bin beside the entries that it says so of. */
  readonly removal?: {
    readonly text: string;
    /**
     * Asked both for drawing the bin and before a removal by keyboard, so Shift+Delete does
     * nothing on an entry without a bin.
     */
    readonly isOffered: (option: Option) => boolean;
    readonly onRemove: (option: Option) => void;
  };
}

/** A button with a list that can be searched. The keyboard stays in the search; its arrows walk through the list. */
export const SearchMenu = <Option extends SearchOption>(props: SearchMenuProps<Option>) => {
  const { label, children, className = 'toolbar-item with-text', isDisabled = false } = props;
  // Disabled while something is done with the chosen entry.
  const { ref: button } = useBusy<HTMLButtonElement>(isDisabled);
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <button
        ref={button}
        type="button"
        className={className}
        title={label}
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        disabled={isDisabled}
        onClick={() => setOpen(!isOpen)}
      >
        {children}
        <Icon name="chevronDown" />
      </button>
      {isOpen && (
        <OpenList
          {...props}
          anchor={button}
          onClose={(hasFocus) => {
            setOpen(false);
            // True after a choice or a removal, when the focus would otherwise be lost with the
            // list. False when the browser closed the popover, as the person may have pressed on
            // something else that has the focus now.
            if (hasFocus) button.current?.focus();
          }}
        />
      )}
    </>
  );
};

/** How long to wait after the last key before searching, in milliseconds. */
const typingPause = 275;

interface OpenListProps<Option extends SearchOption> extends SearchMenuProps<Option> {
  readonly anchor: { readonly current: HTMLButtonElement | null };
  readonly onClose: (hasFocus: boolean) => void;
}

const OpenList = <Option extends SearchOption>(props: OpenListProps<Option>) => {
  const { label, placeholder, isSearchable = true, value, getOptions, getIcon, onChoose } = props;
  const { whenEmpty = getText('GIT_CONTEXT_TOP_BAR_SELECTOR___NO_OPTIONS') } = props;
  const { footer, removal, anchor, onClose, onSearch } = props;
  const element = useRef<HTMLDivElement>(null);
  const listId = useId();
  const [search, setSearch] = useState('');
  const [active, setActive] = useState<number>();
  const options = getOptions(search);
  // Entries marked isNew are passed over as the starting row, so that Enter takes an existing one
  // if there is any.
  const first = options.findIndex(({ isNew }) => !isNew);
  // With one new entry before two others, the list starts at row 1. Where only new entries exist,
  // first is -1 and row 0 is taken. A row 5 from a longer list falls back to 2 when three options
  // remain. An empty list gives -1, for which options[index] is undefined.
  const index = Math.min(active ?? Math.max(0, first), options.length - 1);

  // Runs before the browser paints, so the list is in its place beneath the button and the
  // keyboard in the search field from the first frame.
  useLayoutEffect(() => {
    const popup = element.current;
    if (!popup || !anchor.current) return;
    showBelow(popup, anchor.current);
    popup.querySelector('input')?.focus();
  }, [anchor]);

  // The focus stays in the search field, so the browser doesn't scroll to the active row by
  // itself. With "nearest", a row already in view doesn't move the list.
  useEffect(
    () => void document.getElementById(`${listId}-${index}`)?.scrollIntoView({ block: 'nearest' }),
    [listId, index],
  );

  // Reads the latest onSearch without making it a dependency. Owners such as GithubBox pass a new
  // function on each render, and a result makes them render, so as a dependency it would start one
  // search after another.
  const ask = useEffectEvent(() => onSearch?.(search));
  useEffect(() => {
    // Waits 0 for an empty search, which is the case on opening and after clearing the field. Each
    // further key clears the timer, so quick typing leads to one call with the last text.
    const timer = setTimeout(ask, search === '' ? 0 : typingPause);
    return () => clearTimeout(timer);
  }, [search]);

  const choose = (option: Option | undefined) => {
    if (!option) return;
    // Closes and gives the focus back first. If onChoose then opens a dialog, this doesn't take
    // the focus away from it again.
    onClose(true);
    onChoose(option);
  };
  const remove = (option: Option | undefined) => {
    if (!option || !removal?.isOffered(option)) return;
    onClose(true);
    removal.onRemove(option);
  };
  const pressKey = (event: KeyboardEvent) => {
    // Undefined for keys other than the two arrows, which then go on to the checks below.
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // Adding the length keeps the remainder from being negative: with 4 options, up from row 0
    // gives 3, and down from row 3 gives 0.
    if (step && options.length > 0) setActive((index + step + options.length) % options.length);
    else if (event.key === 'Enter' && event.target instanceof HTMLInputElement) choose(options[index]);
    else if (event.key === 'Delete' && event.shiftKey) remove(options[index]);
    else return;
    // Reached only for keys handled above. It keeps the arrows from moving the caret, while the
    // rest return early and work as usual in the field.
    event.preventDefault();
  };

  return (
    <div
      ref={element}
      className="menu search-menu"
      popover="auto"
      onKeyDown={pressKey}
      // The browser closes it on Escape and on a press elsewhere.
      onToggle={({ newState }) => newState === 'closed' && onClose(false)}
    >
      <label className="input" hidden={!isSearchable}>
        <Icon name="search" />
        <input
          role="combobox"
          aria-label={placeholder ?? label}
          aria-expanded
          aria-controls={listId}
          aria-activedescendant={`${listId}-${index}`}
          placeholder={placeholder ?? getText('GIT_SEARCH_INPUT_PLACEHOLDER')}
          value={search}
          onChange={({ target }) => {
            setSearch(target.value);
            // Another text means another list, so the row falls back to the default one instead of
            // keeping its old number.
            setActive(undefined);
          }}
        />
      </label>
      <div className="scroll" id={listId} role="listbox" aria-label={label}>
        {options.length === 0 && <p className="secondary">{whenEmpty}</p>}
        <LongList items={options} rowHeight={24} getKey={(option) => `${option.kind} ${option.value}`}>
          {(option, place) => (
            <div key={`${option.kind} ${option.value}`} className="search-option" data-active={place === index}>
              <button
                type="button"
                id={`${listId}-${place}`}
                className="menu-item"
                role="option"
                aria-selected={option.value === value}
                tabIndex={-1}
                title={option.label}
                onPointerMove={() => setActive(place)}
                onClick={() => choose(option)}
              >
                {option.value === value ? <Icon name="check" /> : <i className="icon" />}
                {getIcon && <Icon name={getIcon(option)} />}
                <span className="name">
                  <LongName name={option.label} />
                </span>
                {option.subLabel && <span className="name secondary">{option.subLabel}</span>}
              </button>
              {removal?.isOffered(option) && (
                // For the pointer alone: screen readers find no buttons inside the entries of a list.
                <button
                  type="button"
                  className="tool"
                  aria-hidden
                  tabIndex={-1}
                  title={`${removal.text} (Shift+Delete)`}
                  onClick={() => remove(option)}
                >
                  <Icon name="trash2" />
                </button>
              )}
            </div>
          )}
        </LongList>
      </div>
      {footer && (
        // Keys that are pressed in the footer don't move through the list.
        <div className="search-footer" onKeyDown={(event) => event.stopPropagation()}>
          {footer}
        </div>
      )}
    </div>
  );
};
