import { useEffect, useRef, type ReactNode } from 'react';
import { splitLongName } from '../../common/splitLongName.ts';

export interface LongNameProps {
  readonly name: string;
  /** Marks what was found in a part of the name, which begins at an index of the whole. */
  readonly mark?: (part: string, start: number) => ReactNode;
  /** Where the first match is. It stays in sight, and letters around it are left out. */
  readonly match?: { readonly start: number; readonly end: number } | undefined;
}

/** Names of files, branches and relationships often differ only at their ends, so a long one is cut in the middle. */
export const LongName = ({ name, mark = (text) => text, match }: LongNameProps) => {
  const parts = splitLongName(name);
  if (!parts) return mark(name, 0);
  if (match) {
    return (
      <span className="long-name around-match">
        <span className="name">{mark(name.slice(0, match.start), 0)}</span>
        <span>{mark(name.slice(match.start, match.end), match.start)}</span>
        <span className="name">{mark(name.slice(match.end), match.end)}</span>
      </span>
    );
  }

  const [start, end] = parts;
  return <CutName start={start}>{[mark(start, 0), mark(end, start.length)]}</CutName>;
};

interface CutNameProps {
  readonly start: string;
  /** Both parts as they are shown. */
  readonly children: readonly [ReactNode, ReactNode];
}

const CutName = ({ start, children }: CutNameProps) => {
  const first = useRef<HTMLSpanElement>(null);
  const last = useRef<HTMLSpanElement>(null);
  // Instead of a letter that doesn't fit, the browser leaves a gap after "…", as if two names stood there.
  useEffect(() => {
    if (!first.current) return undefined;
    const observer = new ResizeObserver(([entry]) => {
      if (!first.current || !last.current || !entry) return;
      const { fontWeight, fontSize, fontFamily } = getComputedStyle(first.current);
      const font = `${fontWeight} ${fontSize} ${fontFamily}`;
      last.current.style.translate = `${-measureGap({ text: start, width: entry.contentRect.width, font })}px`;
    });
    observer.observe(first.current);
    return () => observer.disconnect();
  }, [start]);

  return (
    <span className="long-name">
      <span ref={first} className="name">
        {children[0]}
      </span>
      <span ref={last} className="name-end">
        <span>{children[1]}</span>
      </span>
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
