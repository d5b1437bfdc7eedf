/** Hands git's question to the application, and its answer to git. Started by `askpass.sh`, so it loads nothing more, a compiler included. */
import { connect } from 'node:net';

const { DESKTOP_PORT, DESKTOP_TRAMPOLINE_TOKEN } = process.env;
const socket = connect(Number(DESKTOP_PORT), '127.0.0.1');
socket.on('error', () => process.exit(1));
socket.end(JSON.stringify({ token: DESKTOP_TRAMPOLINE_TOKEN, question: process.argv[2] }));
socket.pipe(process.stdout);
