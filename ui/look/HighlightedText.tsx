import { escapeExpression } from '../../common/escape.ts';
interface HighlightedTextProps {
  readonly text: string;
  /** What a person searches for, in any case. */
  readonly template: string;
}

/** A text with the place marked at which it was found. */
export const HighlightedText = ({ text, template }: HighlightedTextProps) => {
  // A place in the lower-cased text needn't be the same in the text itself: "İ" becomes two signs.
  const found = template && new RegExp(escapeExpression(template), 'i').exec(text);
  if (!found) return text;

  const start = found.index;
  const end = found.index + template.length;
  return (
    <>
      {text.slice(0, start)}
      <mark>{text.slice(start, end)}</mark>
      {text.slice(end)}
    </>
  );
};
