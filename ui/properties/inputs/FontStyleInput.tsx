/*
 * Edits a list of font styles with three toggle buttons. Each press hands on a new list and leaves
 * the stored one as it was.
 */
import { getText } from '../../../config/texts/getText.ts';
import { usePane, type InputProps } from '../paneContext.tsx';

/**
 * The order here is that of the buttons only. The style is both the stored value and the React
 * key, so it must be unique.
 */
const styles = [
  { style: 'bold', text: 'PROPERTIES_PANE___BOLD', letter: <b>B</b> },
  { style: 'italic', text: 'PROPERTIES_PANE___ITALIC', letter: <i>I</i> },
  { style: 'underline', text: 'PROPERTIES_PANE___UNDERLINE', letter: <u>U</u> },
] as const;

/** How the name of an object is written in its box. */
export const FontStyleInput = ({ value, inputId, isDisabled, onChange }: InputProps) => {
  const { target } = usePane().selection;
  // Anything but a list counts as no style. A newly pressed style goes to the end: ['italic'] with
  // bold pressed becomes ['italic', 'bold'].
  const chosen: readonly unknown[] = Array.isArray(value) ? value : [];
  return (
    <span className="values" id={inputId} role="group">
      {styles.map(({ style, text, letter }) => (
        <button
          type="button"
          key={style}
          className="tool"
          title={getText(target, text)}
          aria-label={getText(target, text)}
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
