import { readCsv } from '../../common/csv.ts';
import { splitWords } from '../../modelling/names/splitWords.ts';

interface GlossaryTerm {
  readonly name: string;
  readonly code: string;
  /** A class term describes the kind of an attribute's value, and comes last in its name: "date", "amount". */
  readonly isClassTerm: boolean;
  /** Words that people use instead of the term, and shouldn't. */
  readonly synonyms: readonly string[];
}

/** The terms by the words of a name or synonym, in lower case with a space between them. */
export interface Glossary {
  readonly terms: ReadonlyMap<string, GlossaryTerm>;
  readonly synonyms: ReadonlyMap<string, GlossaryTerm>;
  readonly longestTerm: number;
}

/** A CSV file with the columns name, code, type ("prime" or "class") and synonyms (with "|" between them). */
export const readGlossary = (text: string): Glossary => {
  const [header = [], ...rows] = readCsv(text);
  const columns = header.map((title) => title.trim().toLowerCase());
  if (!columns.includes('name')) throw new Error('Its first line must name the columns: name, code, type, synonyms.');

  const all = rows.map((row): GlossaryTerm => {
    const cell = (column: string) => row[columns.indexOf(column)]?.trim() ?? '';
    const synonyms = cell('synonyms')
      .split('|')
      .flatMap((synonym) => synonym.trim() || []);
    return { name: cell('name'), code: cell('code'), isClassTerm: cell('type').toLowerCase() === 'class', synonyms };
  });
  const terms = new Map(all.flatMap((term) => (term.name ? [[toKey(term.name), term]] : [])));
  const synonyms = new Map(all.flatMap((term) => term.synonyms.map((synonym) => [toKey(synonym), term])));
  const longestTerm = [...terms.keys(), ...synonyms.keys()].reduce(
    (most, key) => Math.max(most, key.split(' ').length),
    1,
  );
  return { terms, synonyms, longestTerm };
};

/** In lower case, and without signs such as brackets. */
const listWords = (name: string): readonly string[] =>
  splitWords(name).flatMap((word) => word.toLowerCase().match(/[\p{L}\d]+/gu) ?? []);

export const toKey = (name: string): string => listWords(name).join(' ');

export interface NamePart {
  readonly words: string;
  /** Nothing if the glossary doesn't have the word. */
  readonly term?: GlossaryTerm;
  readonly isSynonym?: boolean;
}

/** Splits a name into its terms. If terms of several words match, the longest counts. */
export const readName = ({ terms, synonyms, longestTerm }: Glossary, name: string): readonly NamePart[] => {
  const words = listWords(name);
  const parts: NamePart[] = [];
  for (let start = 0, length; start < words.length; start += length) {
    const getKey = (count: number) => words.slice(start, start + count).join(' ');
    length = Math.min(longestTerm, words.length - start);
    while (length > 1 && !terms.has(getKey(length)) && !synonyms.has(getKey(length))) length--;

    const key = getKey(length);
    const term = terms.get(key) ?? synonyms.get(key);
    parts.push({ words: key, ...(term && { term, isSynonym: !terms.has(key) }) });
  }
  return parts;
};

/** The columns of the report with the glossary's entries for a name: its prime term, and other words for its terms. */
export const getGlossaryReportData = (glossary: Glossary | undefined, name: string) => {
  const terms = glossary ? readName(glossary, name).flatMap(({ term }) => term ?? []) : [];
  const prime = terms.find(({ isClassTerm }) => !isClassTerm);
  return {
    glossTermBusName: prime?.name ?? '',
    glossTermTechName: prime?.code ?? '',
    glossSynonyms: terms.flatMap(({ synonyms }) => synonyms).join(' | '),
  };
};
