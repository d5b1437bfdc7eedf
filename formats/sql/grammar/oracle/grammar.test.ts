/*
 * Runs the shared grammar tests for Oracle on this folder.
 */
import { testGrammar } from '../../../../testing/testGrammar.ts';

testGrammar({ typeOfDb: 'oracle', folder: import.meta.dirname });
