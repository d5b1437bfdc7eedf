import type { TagRecord } from '../../common/git/records.ts';
import type { Repository } from './repository.ts';

/** An annotated tag is a separate object. The fields with a star then belong to the tagged commit. */
const fields = [
  '%(refname:lstrip=2)',
  '%(*objectname)',
  '%(objectname)',
  '%(*authorname)',
  '%(authorname)',
  '%(*creatordate:iso-strict)',
  '%(creatordate:iso-strict)',
  '%(*subject)',
  '%(subject)',
  '%(taggerdate:iso-strict)',
  '%(taggername)',
  '%(contents:subject)',
  '%(contents:body)',
];

/** A separator follows each field, since descriptions may have several lines. */
const format = `--format=${fields.join('%00')}%00`;

export const getRepositoryTags = async ({ git }: Repository): Promise<readonly TagRecord[]> => {
  const values = (await git(['for-each-ref', format, 'refs/tags'])).split('\0');
  return Array.from({ length: Math.floor(values.length / fields.length) }, (_, index) =>
    toTag(values.slice(index * fields.length, (index + 1) * fields.length)),
  );
};

const toTag = (values: readonly string[]): TagRecord => {
  const [name = '', taggedHash, hash = '', taggedAuthor, author = '', taggedDate, date = '', ...rest] = values;
  const [taggedMessage, message = '', tagCreationDate, tagAuthor, title = '', text = ''] = rest;
  return {
    name: name.trimStart(),
    commitHash: taggedHash || hash,
    commitAuthor: taggedAuthor || author,
    commitCreationDate: taggedDate || date,
    commitMessage: taggedMessage || message,
    ...(tagCreationDate && { tagCreationDate, tagAuthor, tagDescription: `${title}\n\n${text}`.trim() }),
  };
};
