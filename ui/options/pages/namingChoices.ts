/*
 * Pairs the values of several naming options with the words that a person sees for them. Every
 * text is looked up once, when the module is first imported, and code that lists the choices gets
 * the keys in the order written here. A key is the value and its text only a label, so a label can
 * change freely while a renamed key no longer matches a value stored under the old one.
 */
import { getText } from '../../../config/texts/getText.ts';

export const displayNames = {
  business: getText(undefined, 'MODAL_WINDOW___OPTIONS_BUSINESS_NAME'),
  technical: getText(undefined, 'MODAL_WINDOW___OPTIONS_TECHNICAL_NAME'),
};

export const sources = {
  withoutFile: getText(undefined, 'MODAL_WINDOW___OPTIONS_CONVERT_WITHOUT_FILE'),
  file: getText(undefined, 'MODAL_WINDOW___OPTIONS_USE_FILE'),
};

export const invalidCharacters = {
  ignore: getText(undefined, 'MODAL_WINDOW___OPTIONS_INVALID_CHARACTERS_IGNORE'),
  remove: getText(undefined, 'MODAL_WINDOW___OPTIONS_INVALID_CHARACTERS_REMOVE'),
  replace: getText(undefined, 'MODAL_WINDOW___OPTIONS_INVALID_CHARACTERS_REPLACE_BY'),
};

/**
 * Each key needs a conversion of the same name wherever the value is applied; none stands first.
 */
export const technicalCases = {
  none: getText(undefined, 'MODAL_WINDOW___OPTIONS_CASE_CONVERSION_NONE'),
  camelCase: getText(undefined, 'MODAL_WINDOW___OPTIONS_CASE_CONVERSION_CAMEL_CASE'),
  pascalCase: getText(undefined, 'MODAL_WINDOW___OPTIONS_CASE_CONVERSION_PASCAL_CASE'),
  lowerCase: getText(undefined, 'MODAL_WINDOW___OPTIONS_CASE_CONVERSION_LOWER_CASE'),
  upperCase: getText(undefined, 'MODAL_WINDOW___OPTIONS_CASE_CONVERSION_UPPER_CASE'),
  upperSnake: getText(undefined, 'MODAL_WINDOW___OPTIONS_CASE_CONVERSION_UPPER_SNAKE'),
  snakeTitle: getText(undefined, 'MODAL_WINDOW___OPTIONS_CASE_CONVERSION_SNAKE_TITLE'),
  snakeCase: getText(undefined, 'MODAL_WINDOW___OPTIONS_CASE_CONVERSION_SNAKE_CASE'),
  dotCase: getText(undefined, 'MODAL_WINDOW___OPTIONS_CASE_CONVERSION_DOT_CASE'),
  kebabCase: getText(undefined, 'MODAL_WINDOW___OPTIONS_CASE_CONVERSION_KEBAB_CASE'),
  pathCase: getText(undefined, 'MODAL_WINDOW___OPTIONS_CASE_CONVERSION_PATH_CASE'),
};

/**
 * Shares none, lowerCase and upperCase with technicalCases, but the latter two have texts of their
 * own, so the lists can't be merged by key.
 */
export const businessCases = {
  none: getText(undefined, 'MODAL_WINDOW___OPTIONS_CASE_CONVERSION_NONE'),
  lowerCase: getText(undefined, 'MODAL_WINDOW___OPTIONS_CASE_CONVERSION_T_TO_B_LOWER_CASE'),
  upperCase: getText(undefined, 'MODAL_WINDOW___OPTIONS_CASE_CONVERSION_T_TO_B_UPPER_CASE'),
  properCase: getText(undefined, 'MODAL_WINDOW___OPTIONS_CASE_CONVERSION_PROPER_CASE'),
  titleCase: getText(undefined, 'MODAL_WINDOW___OPTIONS_CASE_CONVERSION_TITLE_CASE'),
  sentenceCase: getText(undefined, 'MODAL_WINDOW___OPTIONS_CASE_CONVERSION_SENTENCE_CASE'),
};
