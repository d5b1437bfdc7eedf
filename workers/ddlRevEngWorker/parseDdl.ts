/*
 * Parses a DDL script in two steps: into commands, which are then folded into the result.
 */
import type { DdlRequest, ParsedDdl } from '../../common/channels/ddl.ts';
import { foldCommands } from './foldCommands.ts';
import { getCommandsFromDdl } from './getCommandsFromDdl.ts';

export const parseDdl = (request: DdlRequest): ParsedDdl => foldCommands(getCommandsFromDdl(request), request);
