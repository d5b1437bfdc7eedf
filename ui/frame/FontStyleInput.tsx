/*
 * Draws a group of toggle buttons for bold, italic and underline. The component keeps no state:
 * what is pressed follows from `value`, and a click hands the changed list to the caller.
 */
import { getText } from '../../config/texts/getText.ts';

const styles = [
  { style: 'bold', text: 'PROPERTIES_PANE___BOLD', letter: <b>B</b> },
  { style: 'italic', text: 'PROPERTIES_PANE___ITALIC', letter: <i>I</i> },
  { style: 'underline', text: 'PROPERTIES_PANE___UNDERLINE', letter: <u>U</u> },
] as const;

interface FontStyleProps {
  readonly value: unknown;
  readonly inputId?: string | undefined;
  readonly isDisabled?: boolean | undefined;
  /**
   * Gets the whole new list, not the difference: pressing italic at `['bold']` gives `['bold',
   * 'italic']`, and pressing bold then gives `['italic']`.
   */
  readonly onChange: (styles: readonly string[]) => void;
}

/** How the name of an object is written in its box. */
export const FontStyleInput = ({ value, inputId, isDisabled, onChange }: FontStyleProps) => {
  // Any value that isn't an array counts as no style chosen.
  const chosen: readonly string[] = Array.isArray(value) ? value : [];
  return (
    <span className="values" id={inputId} role="group">
      {styles.map(({ style, text, letter }) => (
        <button
          type="button"
          key={style}
          className="tool"
          title={getText(text)}
          aria-label={getText(text)}
          aria-pressed={chosen.includes(style)}
          disabled={isDisabled}
          onClick={() =>
            onChange(chosen.includes(style) ? chosen.filter((each) => each !== style) : [...chosen, style])
          }
        >
          {letter}
        </button>
      ))}
    </span>
  );
};
