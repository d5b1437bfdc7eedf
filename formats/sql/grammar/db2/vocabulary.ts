import { Db2Parser } from '../../../../build/parsers/db2/Db2Parser.js';
import { readVocabulary } from '../oracleAndDb2/vocabulary.ts';

export const { keywords, names, symbols, vocabulary } = readVocabulary(Db2Parser, {
  notEqual: '¬=',
  // Db2 reserves no word, but a constraint that can't be read is no column.
  reserved: 'check constraint references unique',
});
