import Elk, { type ElkNode } from 'elkjs/lib/elk.bundled.js';

/** Runs the layout engine in this thread. In the page, it is replaced by `ui/diagram/page/layeredEngine.tsx`. */
export const layOut = (graph: ElkNode): Promise<ElkNode> => new Elk.default().layout(graph);
