interface HighlightedTextProps {
  readonly text: string;
  /** What a person searches for, in any case. */
  readonly template: string;
}

/** A text with the place marked at which it was found. */
export const HighlightedText = ({ text, template }: HighlightedTextProps) => {
  const start = template ? text.toLowerCase().indexOf(template.toLowerCase()) : -1;
  if (start < 0) return text;

  const end = start + template.length;
  return (
    <>
      {text.slice(0, start)}
      <mark>{text.slice(start, end)}</mark>
      {text.slice(end)}
    </>
  );
};
