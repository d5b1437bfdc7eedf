import { open, url } from 'node:inspector';

// Runs in a worker before the worker's own code. Other workers and instances have debuggers, too, and each needs a port.
for (let port = 5858; !url() && port < 5958; port += 1) open(port);
