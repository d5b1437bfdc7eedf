import { useEffect, useRef, type ReactNode } from 'react';
import { splitLongName } from '../../common/splitLongName.ts';

export interface LongNameProps {
  readonly name: string;
  /** Marks what was found in a part of the name, which begins at an index of the whole. */
  readonly mark?: (part: string, start: number) => ReactNode;
  /** Where the first match is. It stays in sight, and letters around it are left out. */
  readonly match?: { readonly start: number; readonly end: number } | undefined;
}

/** So many letters of a name are seen before "…" in all but the narrowest places. */
const fewestLetters = 4;

/** Names of files, branches and relationships often differ only at their ends, so a long one is cut in the middle. */
export const LongName = ({ name, mark = (text) => text, match }: LongNameProps) => {
  const parts = splitLongName(name);
  if (!parts) return mark(name, 0);
  const [first, last] = parts;
  // Both ends stay in sight anyway, and names that begin alike are told apart by their last letters.
  if (match && match.end > fewestLetters && match.start < first.length) {
    const start = name.slice(0, match.start);
    return (
      <ShortenedName start={start} className="long-name around-match">
        <span className="name">{mark(start, 0)}</span>
        <span>{mark(name.slice(match.start, match.end), match.start)}</span>
        <span className="name">{mark(name.slice(match.end), match.end)}</span>
      </ShortenedName>
    );
  }

  return (
    <ShortenedName start={first} className="long-name">
      <span className="name">{mark(first, 0)}</span>
      <span className="name-end">
        <span>{mark(last, first.length)}</span>
      </span>
    </ShortenedName>
  );
};

interface ShortenedNameProps {
  /** The text of the first part. */
  readonly start: string;
  readonly className: string;
  readonly children: ReactNode;
}

/** Instead of a letter that doesn't fit, the browser leaves a gap after "…", as if two names stood there. */
const ShortenedName = ({ start, className, children }: ShortenedNameProps) => {
  const whole = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    const first = whole.current?.firstElementChild;
    if (!first) return undefined;
    const observer = new ResizeObserver(([entry]) => {
      const { fontWeight, fontSize, fontFamily } = getComputedStyle(first);
      const font = `${fontWeight} ${fontSize} ${fontFamily}`;
      const gap = entry ? measureGap({ text: start, width: entry.contentRect.width, font }) : 0;
      whole.current?.style.setProperty('--gap', `${gap}px`);
    });
    observer.observe(first);
    return () => observer.disconnect();
  }, [start]);

  return (
    <span ref={whole} className={className} dir="auto">
      {children}
    </span>
  );
};

interface ShortenedText {
  readonly text: string;
  readonly width: number;
  readonly font: string;
}

let pen: CanvasRenderingContext2D | null = null;

const measureGap = ({ text, width, font }: ShortenedText): number => {
  pen ??= document.createElement('canvas').getContext('2d');
  if (!pen) return 0;
  pen.font = font;
  const measure = (part: string): number => pen?.measureText(part).width ?? 0;
  if (measure(text) <= width + 0.5) return 0;
  const room = width - measure('…');
  let length = text.length - 1;
  while (length > 0 && measure(text.slice(0, length)) > room) length -= 1;
  return Math.max(0, room - measure(text.slice(0, length)));
};
