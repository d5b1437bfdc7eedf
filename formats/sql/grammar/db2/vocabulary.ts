import { Db2Parser } from '../../../../build/parsers/db2/Db2Parser.js';
import { readVocabulary } from '../oracleAndDb2/vocabulary.ts';

export const { keywords, symbols, vocabulary } = readVocabulary(Db2Parser, '¬=');
