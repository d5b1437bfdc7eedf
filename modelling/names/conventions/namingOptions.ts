import { pick, recordOrEmpty, textOf } from '../../../model/objects.ts';
import type { NameKind } from '../../labels/objectName.ts';
import { businessCases, technicalCases, type BusinessCase, type TechnicalCase } from './cases.ts';
import type { Vocabulary } from './vocabulary.ts';

/** Which of a new item's names is derived from the other. */
type NameCoupling = 'no' | 'businessToTechnical' | 'technicalToBusiness';

/** How a person wants the items of one target named. */
export interface NamingOptions {
  /** Which of an item's two names the window shows. */
  readonly displayName: NameKind;
  readonly nameCoupling: NameCoupling;
  readonly conversionSource: { readonly type: 'withoutFile' | 'file'; readonly pathToFile: string };
  /** Whether inputs of names suggest the terms of the file. */
  readonly enableAutoComplete: boolean;
  readonly businessToTechnicalConversion: TechnicalConversion;
  readonly technicalToBusinessConversion: { readonly caseType: BusinessCase };
}

export interface TechnicalConversion {
  readonly caseType: TechnicalCase;
  readonly removeVowels: boolean;
  /** What happens to characters other than letters, digits and the underscore. */
  readonly invalidCharacters: 'ignore' | 'remove' | 'replace';
  readonly replaceBy: string;
}

/** The options with the vocabulary from their file. */
export interface NamingConvention extends NamingOptions {
  readonly vocabulary?: Vocabulary | undefined;
}

/** Reads stored options. They may have been edited by hand, so missing and unknown values are replaced by defaults. */
export const readNamingOptions = (stored: unknown): NamingOptions => {
  const all = recordOrEmpty(stored);
  const source = recordOrEmpty(all['conversionSource']);
  const technical = recordOrEmpty(all['businessToTechnicalConversion']);
  const business = recordOrEmpty(all['technicalToBusinessConversion']);

  return {
    displayName: oneOf(all['displayName'], ['business', 'technical']),
    nameCoupling: oneOf(all['nameCoupling'], ['no', 'businessToTechnical', 'technicalToBusiness']),
    conversionSource: {
      type: oneOf(source['type'], ['withoutFile', 'file']),
      pathToFile: textOf(source['pathToFile']) ?? '',
    },
    enableAutoComplete: all['enableAutoComplete'] !== false,
    businessToTechnicalConversion: {
      caseType: oneOf(technical['caseType'], ['none', ...keysOf(technicalCases)]),
      removeVowels: technical['removeVowels'] === true,
      invalidCharacters: oneOf(technical['invalidCharacters'], ['ignore', 'remove', 'replace']),
      replaceBy: textOf(technical['replaceBy']) ?? '_',
    },
    technicalToBusinessConversion: { caseType: oneOf(business['caseType'], ['none', ...keysOf(businessCases)]) },
  };
};

/** The options that decide how names are converted. Vocabularies are left out, since they are files of their own. */
export const pickNaming = (options: NamingOptions): Readonly<Record<string, unknown>> =>
  pick(options, ['nameCoupling', 'businessToTechnicalConversion', 'technicalToBusinessConversion']);

const keysOf = <Key extends string>(table: Readonly<Record<Key, unknown>>): readonly Key[] =>
  Object.keys(table) as Key[];

const oneOf = <const Value>(value: unknown, choices: readonly [Value, ...Value[]]): Value =>
  choices.find((choice) => choice === value) ?? choices[0];

export const defaultNamingOptions = readNamingOptions({});

/** The file of the vocabulary. Undefined where names are converted without one. */
export const getVocabularyPath = ({ conversionSource: { type, pathToFile } }: NamingOptions): string | undefined =>
  type === 'file' && pathToFile ? pathToFile : undefined;
