import type {} from '../common/channels/ddl.ts';
import { parseDdl } from '../formats/sql/parseDdl.ts';
import { serveWorker } from './serveWorker.ts';

serveWorker({ 'ddl:parse': parseDdl });
