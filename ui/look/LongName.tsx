const mostLetters = 28;
const endLength = 14;

/** Names of files and branches often differ only at their ends, so a long one is cut in the middle. */
export const LongName = ({ name }: { readonly name: string }) =>
  name.length > mostLetters ? (
    <span className="long-name">
      <span className="name">{name.slice(0, -endLength)}</span>
      <span>{name.slice(-endLength)}</span>
    </span>
  ) : (
    name
  );
