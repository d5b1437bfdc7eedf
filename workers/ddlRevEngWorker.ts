/*
 * Makes `parseViewStatements` callable from other processes under its channel's name.
 */
import { parseViewStatements } from './plugins/parseViewStatements.ts';
import { serveWorker } from './serveWorker.ts';

serveWorker({ 'ddl:parseViewStatements': parseViewStatements });
