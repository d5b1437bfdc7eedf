import type {} from '../common/channels/ddl.ts';
import { parseDdl } from './ddlRevEngWorker/parseDdl.ts';
import { serveWorker } from './serveWorker.ts';

serveWorker({ 'ddl:parse': parseDdl });
