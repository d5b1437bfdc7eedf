/*
 * Provides the labelled inputs from which option pages are built. A page receives the draft as a
 * `Bound`, a value with its setter, and `partsOf` narrows it to a single field. A change then
 * travels the other way, each level putting the new part into a copy of its own value until the
 * whole draft is replaced. `Row` sets out label, input, problem and hint, while `Select`, `Text`,
 * `Count` and `Path` hand it their input.
 */
import { switchOff } from '../look/switchedOff.ts';
import { useId, useState, type ReactNode } from 'react';
import { jsonTarget } from '../../config/builtInTargets.ts';
import { findText, getText, type TextKey } from '../../config/texts/getText.ts';
import { PathInput } from '../frame/dialogs/files/PathInput.tsx';
import { useWindowState, useWording } from '../frame/hooks.tsx';
import { Dropdown } from '../look/Dropdown.tsx';
import { isModelOpen } from '../frame/activity.ts';
import { ErrorLine } from '../look/ErrorLine.tsx';
import { RadioGroup } from '../look/Radio.tsx';
import type { OptionsDraft, OptionsProblem } from './draft.ts';

/** A value of the draft, and the way to change it. */
export interface Bound<Value> {
  readonly value: Value;
  readonly onChange: (value: Value) => void;
}

export const partsOf =
  <Whole extends object>({ value, onChange }: Bound<Whole>) =>
  <Key extends keyof Whole>(key: Key): Bound<Whole[Key]> => ({
    value: value[key],
    // The copy is made from the value of this rendering. Two calls in a row don't add up: from
    // `{a: 1, b: 2}`, setting `a` to 5 and then `b` to 6 ends in `{a: 1, b: 6}`. Fields that
    // change together need one `onChange` with the whole value.
    onChange: (part) => onChange({ ...value, [key]: part }),
  });

export interface PageProps {
  readonly draft: Bound<OptionsDraft>;
  readonly problem: OptionsProblem | undefined;
  readonly onClose: () => void;
}

/** The words that all targets share. */
export const wordsOf = (key: TextKey): string => findText(undefined, key) ?? key;

/** The words of the open model's target, which may have its own. Without a model, they are those of plain documents. */
export const useTargetWords = (): typeof wordsOf => {
  const wording = useWording() ?? jsonTarget;
  // A key without a text is shown itself, which keeps the control usable and makes the gap
  // visible.
  return (key) => findText(wording, key) ?? key;
};

export const Section = ({ heading, children }: { readonly heading?: TextKey; readonly children: ReactNode }) => {
  const targetWordsOf = useTargetWords();
  return (
    <section>
      {heading && <h3>{targetWordsOf(heading)}</h3>}
      {children}
    </section>
  );
};

interface Labelled {
  readonly label: string;
  readonly hint?: string | undefined;
  /**
   * May be `false`, so that a caller can write a condition, `&&` and the text.
   */
  readonly problem?: string | false | undefined;
  readonly isDisabled?: boolean;
  /** Stands behind the input. */
  readonly children?: ReactNode;
}

export const Row = ({
  label,
  hint,
  problem,
  isDisabled,
  children,
  input,
}: Labelled & { readonly input: (id: string) => ReactNode }) => {
  // The same id goes to the label and, through the `input` function, to the control. An input that
  // doesn't set it loses its label.
  const id = useId();
  return (
    <div className="property">
      <label htmlFor={id} aria-disabled={isDisabled}>
        {label}
      </label>
      <span className="values">
        {input(id)}
        {children}
      </span>
      {problem && <ErrorLine>{problem}</ErrorLine>}
      {hint && <p className="message hint">{hint}</p>}
    </div>
  );
};

/** The texts by their values. */
type Choices<Value extends string> = { readonly choices: Readonly<Partial<Record<NoInfer<Value>, string>>> };

/**
 * The type follows from the bound value alone, as `Choices` excludes its keys from inference. A
 * choice that the value can't take is thus a type error.
 */
export const Radios = <Value extends string>({ choices, ...bound }: Bound<Value> & Choices<Value>) => (
  <RadioGroup choices={listChoices<Value>(choices)} {...bound} />
);

/**
 * `Object.entries` knows its keys only as strings, so the cast gives them their type back. Choices
 * whose text is undefined stay in the list.
 */
const listChoices = <Value extends string>(choices: Readonly<Partial<Record<Value, string>>>) =>
  Object.entries<string | undefined>(choices) as [Value, string | undefined][];

export const Select = <Value extends string>({
  value,
  onChange,
  choices,
  ...row
}: Bound<Value> & Choices<Value> & Labelled) => (
  <Row
    {...row}
    input={(id) => (
      <Dropdown
        id={id}
        value={value}
        choices={listChoices<Value>(choices)}
        disabled={row.isDisabled}
        onChange={onChange}
      />
    )}
  />
);

export const Text = ({ value, onChange, ...row }: Bound<string> & Labelled) => (
  <Row
    {...row}
    input={(id) => (
      <input
        id={id}
        className="input"
        value={value}
        spellCheck={false}
        {...switchOff(row.isDisabled)}
        aria-invalid={Boolean(row.problem)}
        onChange={({ target }) => onChange(target.value)}
      />
    )}
  />
);

interface CountProps extends Labelled {
  readonly value: number | undefined;
  readonly onChange: (value: number) => void;
  /** Nothing for a text that leaves the value as it is. */
  readonly read?: (text: string) => number | undefined;
}

/**
 * Takes digits only, so an empty text, a sign or a decimal point gives undefined, as does a number
 * below `least`. One above `most` is lowered instead: `readBetween(1, 100)` turns `0` into
 * undefined, `007` into 7 and `250` into 100.
 */
export const readBetween =
  (least: number, most = Number.MAX_SAFE_INTEGER) =>
  (text: string): number | undefined =>
    /^\d+$/.test(text) && Number(text) >= least ? Math.min(most, Number(text)) : undefined;

/** Shows what is typed until it is left, and from then on the number that counts. */
export const Count = ({ value, onChange, read = readBetween(1), ...row }: CountProps) => {
  // Kept apart from the value, so that an unfinished text can stand in the input. With a least
  // number of 10, typing `25` passes through `2`, which is shown but not reported. Without this
  // state, the input would jump back at once.
  const [typed, setTyped] = useState<string>();
  const type = (text: string) => {
    setTyped(text);
    const number = read(text);
    if (number !== undefined) onChange(number);
  };
  return (
    <Row
      {...row}
      input={(id) => (
        <input
          id={id}
          className="input number"
          inputMode="numeric"
          value={typed ?? value ?? ''}
          {...switchOff(row.isDisabled)}
          aria-invalid={Boolean(row.problem)}
          onChange={({ target }) => type(target.value.trim())}
          onBlur={() => setTyped(undefined)}
        />
      )}
    />
  );
};

/** The path of a folder, or of a file if there are extensions. */
export const Path = ({
  value,
  onChange,
  extensions,
  placeholder,
  missingText = extensions ? undefined : wordsOf('MODAL_WINDOW___INCORRECT_DIRECTORY_PATH'),
  ...row
}: Bound<string> &
  Labelled & {
    /**
     * Whether they are given also decides the usual `missingText`: a folder has one, a file has
     * none unless the caller passes it.
     */
    readonly extensions?: readonly string[];
    readonly placeholder?: string | undefined;
    readonly missingText?: string;
  }) => (
  <Row
    {...row}
    input={(id) => (
      <PathInput
        id={id}
        {...(extensions ? { kind: 'file', extensions } : { kind: 'folder' })}
        paths={value ? [value] : []}
        placeholder={placeholder}
        missingText={missingText}
        isDisabled={row.isDisabled ?? false}
        onChange={([path = '']) => onChange(path)}
      />
    )}
  />
);

export const Button = ({
  text,
  isDisabled,
  onPress,
}: {
  readonly text: TextKey;
  readonly isDisabled?: boolean;
  /**
   * A promise that it returns isn't awaited, so the handler must deal with its own failures.
   */
  readonly onPress: () => unknown;
}) => (
  <button type="button" className="button" disabled={isDisabled} onClick={() => void onPress()}>
    {wordsOf(text)}
  </button>
);

/** The target whose own options are shown: at first that of the open model. */
export const useTargetChoice = () => {
  const targets = useWindowState((state) => state.targets);
  // `mainModel` can be read without an open model too, so its target counts only after this check.
  const open = useWindowState((state) => (isModelOpen(state) ? state.mainModel.appTarget : undefined));
  // Evaluated once: opening another model later doesn't move the choice. Without an open model the
  // first target is taken, and without targets an empty link.
  const [link, setLink] = useState(open ?? [...targets.keys()][0] ?? '');
  const choices = Object.fromEntries([...targets].map(([key, { target }]) => [key, target.title ?? target.name]));
  const label = getText('MODAL_WINDOW___APPLICATION_TARGET');
  const select = <Select label={label} value={link} choices={choices} onChange={setLink} />;
  // Follows the chosen link, and is undefined for a target that has no options in the store.
  const saved = useWindowState(({ targetOptions }) => targetOptions[link]);
  return { link, setLink, saved, target: targets.get(link), isOpen: link === open, select };
};
