import { splitLongName } from '../../common/splitLongName.ts';

/** Names of files, branches and relationships often differ only at their ends, so a long one is cut in the middle. */
export const LongName = ({ name }: { readonly name: string }) => {
  const parts = splitLongName(name);
  if (!parts) return name;

  const [start, end] = parts;
  return (
    <span className="long-name">
      <span className="name">{start}</span>
      <span>{end}</span>
    </span>
  );
};
