/** The spelling of a name's words, and the separator between them. */
export interface CaseStyle {
  readonly separator: string;
  /**
   * The place is the zero-based index of the word, since joinWords hands this function straight to
   * map.
   */
  readonly spell: (word: string, place: number) => string;
}

const lower = (word: string): string => word.toLowerCase();
const upper = (word: string): string => word.toUpperCase();
/**
 * The whole word is lowered first, so that capitals inside it don't survive: "HTTP" becomes
 * "http", then "Http".
 */
const toTitleWord = (word: string): string => lower(word).replace(/^./u, upper);

/**
 * The keys are also the values that readNamingOptions accepts, so stored options with a key that
 * is renamed here fall back to 'none'.
 */
export const technicalCases = {
  camelCase: { separator: '', spell: (word, place) => (place === 0 ? lower(word) : toTitleWord(word)) },
  pascalCase: { separator: '', spell: toTitleWord },
  lowerCase: { separator: '', spell: lower },
  upperCase: { separator: '', spell: upper },
  upperSnake: { separator: '_', spell: upper },
  snakeTitle: { separator: '_', spell: toTitleWord },
  snakeCase: { separator: '_', spell: lower },
  dotCase: { separator: '.', spell: lower },
  kebabCase: { separator: '-', spell: lower },
  pathCase: { separator: '/', spell: lower },
} as const satisfies Record<string, CaseStyle>;

const minorWords = new Set('a an and as at but by for from in nor of on or per the to via with'.split(' '));

export const businessCases = {
  lowerCase: { separator: ' ', spell: lower },
  upperCase: { separator: ' ', spell: upper },
  properCase: { separator: ' ', spell: toTitleWord },
  titleCase: {
    separator: ' ',
    // A minor word is looked up in small letters and keeps its capital in first place: "OF"
    // becomes "Of" at place 0, but "of" after that.
    spell: (word, place) => (place > 0 && minorWords.has(lower(word)) ? lower(word) : toTitleWord(word)),
  },
  sentenceCase: { separator: ' ', spell: (word, place) => (place === 0 ? toTitleWord(word) : lower(word)) },
} as const satisfies Record<string, CaseStyle>;

/**
 * 'none' has no entry in the table, so it must be handled before a style is looked up.
 */
export type TechnicalCase = 'none' | keyof typeof technicalCases;
export type BusinessCase = 'none' | keyof typeof businessCases;
