/** What leads to a row of a tree: a digit for each level above it, 1 where the line goes on to a later row. */
export const TreeLines = ({ lines }: { readonly lines: string }) =>
  [...lines].map((line, level) => {
    const isLast = level === lines.length - 1;
    const kind = line === '1' ? (isLast ? ' branch' : '') : isLast ? ' end' : ' none';
    // The lines of a row never change places.
    return <i key={level} className={`tree-line${kind}`} />;
  });
