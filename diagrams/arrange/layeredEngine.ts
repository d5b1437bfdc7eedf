import Elk, { type ElkNode } from 'elkjs/lib/elk.bundled.js';

/** Runs the layout engine in this thread. A page's build takes `ui/diagram/page/layeredEngine.tsx` in its place. */
export const layOut = (graph: ElkNode): Promise<ElkNode> => new Elk.default().layout(graph);
