import { marked } from 'marked';
import { useEffect, useRef, type createElement } from 'react';
import showApi from 'swagger-ui-dist/swagger-ui-es-bundle.js';
import 'swagger-ui-dist/swagger-ui.css';
import { parse } from 'yaml';
import { isRecord } from '../../model/objects.ts';
import { getAppearance } from '../frame/appearance.ts';
import { useWindowState } from '../frame/hooks.tsx';
import { toHarmless } from '../look/Markup.tsx';

/** The documentation of the API that a script describes. It is to be read: it sends nothing, and fetches nothing. */
export const ApiViewer = ({ script }: { readonly script: string }) => {
  const place = useRef<HTMLDivElement>(null);
  const viewer = useRef<ReturnType<typeof showApi>>(undefined);
  const isDark = useWindowState(({ appearance }) => getAppearance(appearance) === 'dark');

  useEffect(() => {
    const spec = readDocument(script);
    if (viewer.current) viewer.current.specActions.updateSpec(JSON.stringify(spec));
    else viewer.current = showApi({ ...settings, spec, domNode: place.current });
  }, [script]);
  useEffect(() => {
    document.documentElement.classList.toggle('dark-mode', isDark);
    return () => document.documentElement.classList.remove('dark-mode');
  }, [isDark]);

  return <div ref={place} className="api-viewer" />;
};

/** JSON, else YAML, else an empty document. */
const readDocument = (script: string): object => {
  for (const read of [JSON.parse, (text: string) => parse(text, { logLevel: 'error' })]) {
    try {
      const document: unknown = read(script);
      if (isRecord(document)) return document;
    } catch {
      // Validation tells what is wrong with a script.
    }
  }
  return {};
};

/**
 * The viewer brings its own React. The texts in a script may come from anybody, so they are made as harmless as all
 * others.
 */
const harmlessTexts = ({ React }: { readonly React: { readonly createElement: typeof createElement } }) => ({
  wrapComponents: {
    Markdown:
      () =>
      ({ source }: { readonly source?: unknown }) =>
        React.createElement('div', {
          className: 'renderedMarkdown',
          dangerouslySetInnerHTML: { __html: toHarmless(marked(String(source ?? ''), { async: false })) },
        }),
  },
  components: { AuthorizeBtnContainer: () => null, authorizeOperationBtn: () => null },
});

const settings = { showExtensions: true, supportedSubmitMethods: [], validatorUrl: null, plugins: [harmlessTexts] };
