/** What of a key press decides which shortcut it is. */
export interface KeyPress {
  readonly key: string;
  readonly code: string;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly altKey: boolean;
  readonly shiftKey: boolean;
}

interface Shortcut {
  readonly key: string;
  readonly isCtrl: boolean;
  readonly isAlt: boolean;
  readonly isShift: boolean;
}

export const matchesShortcut = (press: KeyPress, shortcut: string, isMac: boolean): boolean => {
  const { key, isCtrl, isAlt, isShift } = readShortcut(shortcut, isMac);
  const [ctrl, other] = isMac ? [press.metaKey, press.ctrlKey] : [press.ctrlKey, press.metaKey];
  const isSign = key.length === 1 && !/[a-z]/.test(key);
  // Where a sign stands on the keyboard, and whether it needs Shift, depends on the country.
  return (
    ctrl === isCtrl &&
    !other &&
    press.altKey === isAlt &&
    (isSign || press.shiftKey === isShift) &&
    // What a Mac's keyboard calls "delete" is the key that others call Backspace.
    (getKeys(press).includes(key) || (isMac && key === 'delete' && press.key === 'Backspace'))
  );
};

/** A shortcut as menus show it: "Ctrl Shift S", and in a Mac's own signs there. */
export const showShortcut = (shortcut: string, isMac: boolean): string => {
  const { key, isCtrl, isAlt, isShift } = readShortcut(shortcut, isMac);
  const name = keyNames[key] ?? `${key.charAt(0).toUpperCase()}${key.slice(1)}`;
  if (isMac)
    return [isAlt && '⌥', isShift && '⇧', isCtrl && '⌘', key === 'delete' ? '⌫' : name].filter(Boolean).join('');
  return [isCtrl && 'Ctrl', isAlt && 'Alt', isShift && 'Shift', name].filter(Boolean).join(' ');
};

/** A tooltip with the shortcut: "Save (Ctrl S)". */
export const withShortcut = (text: string, shortcut: string | undefined, isMac: boolean): string =>
  shortcut ? `${text} (${showShortcut(shortcut, isMac)})` : text;

const keyNames: Readonly<Record<string, string>> = {
  '-': '−',
  arrowup: '↑',
  arrowdown: '↓',
  arrowleft: '←',
  arrowright: '→',
};

/** A Mac hides its windows by ⌘H, knows no Insert key, and has another custom for Redo. */
const macShortcuts: Readonly<Record<string, string>> = {
  'Ctrl+H': 'Ctrl+Alt+F',
  'Ctrl+Y': 'Ctrl+Shift+Z',
  Insert: 'Ctrl+I',
  'Shift+Insert': 'Ctrl+Shift+I',
};

const readShortcut = (shortcut: string, isMac: boolean): Shortcut => {
  const parts = ((isMac && macShortcuts[shortcut]) || shortcut).toLowerCase().split(/\+(?=.)/);
  return {
    key: parts.at(-1) ?? '',
    isCtrl: parts.includes('ctrl'),
    isAlt: parts.includes('alt'),
    isShift: parts.includes('shift'),
  };
};

/** A keyboard of another script says which letter of the Latin one stands in the same place. */
const getKeys = ({ key, code }: KeyPress): readonly string[] => {
  const typed = key.toLowerCase();
  if (typed === '=') return ['=', '+'];
  return /^[ -~]$/.test(typed) || typed.length > 1 ? [typed] : [typed, code.replace(/^Key|^Digit/, '').toLowerCase()];
};
