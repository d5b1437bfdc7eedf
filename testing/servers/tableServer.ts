/*
 * Answers HTTP requests from a table of fixed answers and records what was asked. An entry is sent
 * as JSON or, if it is a function, writes the response itself; `refuseWith` makes such functions
 * for failures.
 */
import { createServer, type IncomingHttpHeaders, type RequestListener, type ServerResponse } from 'node:http';
import { createServer as createSecureServer, type ServerOptions } from 'node:https';
import { text } from 'node:stream/consumers';
import { listen } from './listen.ts';

/** JSON data, or a function that writes the response. */
export type TableAnswer = object | ((response: ServerResponse) => unknown);

export const refuseWith =
  (status: number, body: object = {}): TableAnswer =>
  (response: ServerResponse) =>
    response.writeHead(status).end(JSON.stringify(body));

/** Starts a server with the answers of a table, by method and address: "GET /subjects". Other requests get 501. */
export const startTableServer = async (table: Readonly<Record<string, TableAnswer>>, tls?: ServerOptions) => {
  const requests: { readonly line: string; readonly headers: IncomingHttpHeaders; readonly body: string }[] = [];
  const serve: RequestListener = async (request, response) => {
    // The address includes the query, so a key must have it too, as in "GET
    // /subjects?deleted=true".
    const line = `${request.method} ${request.url}`;
    // The body is read to its end first, so a request is recorded before its answer is sent.
    requests.push({ line, headers: request.headers, body: await text(request) });
    const answer = table[line] ?? refuseWith(501, { message: `Not in the table: ${line}` });
    if (typeof answer === 'function') answer(response);
    else response.end(JSON.stringify(answer));
  };
  const server = await listen(tls ? createSecureServer(tls, serve) : createServer(serve));
  return { ...server, requests, origin: `${tls ? 'https://localhost' : 'http://127.0.0.1'}:${server.port}` };
};
