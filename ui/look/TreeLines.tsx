import { memoizeFew } from '../../common/memoize.ts';

/** `--tree-indent` and `--row-height` of the look. */
const indent = 14;
const height = 24;

/** What leads to a row of a tree: a digit for each level above it, 1 where the line goes on to a later row. */
export const TreeLines = ({ lines }: { readonly lines: string }) =>
  lines && (
    // One drawing for all levels: hundreds of rows go by while a tree scrolls.
    <svg className="tree-lines" width={lines.length * indent} height={height} aria-hidden>
      <path d={drawLines(lines)} />
    </svg>
  );

const drawLines = memoizeFew((lines: string): string =>
  [...lines]
    .map((line, level) => {
      const x = level * indent + 7.5;
      const isLast = level === lines.length - 1;
      const down = line === '1' ? `M${x} 0V${height}` : isLast ? `M${x} 0V${height / 2}` : '';
      return isLast ? `${down}M${x} ${height / 2 - 0.5}H${lines.length * indent}` : down;
    })
    .join(''),
);
