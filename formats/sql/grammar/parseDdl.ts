/*
 * Awaits the grammar for the request's database type, turns the script into commands and folds
 * them into one result.
 */
import type { DdlRequest, ParsedDdl } from '../../../common/channels/ddl.ts';
import { foldCommands } from './foldCommands.ts';
import { loadGrammar } from './loadGrammar.ts';

export const parseDdl = async (request: DdlRequest): Promise<ParsedDdl> => {
  const getCommands = await loadGrammar(request.typeOfDb);
  return foldCommands(getCommands(request), request);
};
