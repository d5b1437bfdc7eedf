/*
 * Brings the page from an empty element to the running app. It registers the screens, connects to
 * the host, creates the store, loads packages, starts the features and only then renders the app.
 * If a step before that rejects, the error goes to the caller, `page.tsx`, which shows its message
 * instead.
 */
import '@fontsource-variable/ibm-plex-sans';
import '@fontsource/ibm-plex-mono';
import { createRoot } from 'react-dom/client';
import { Provider } from 'react-redux';
import { onUncaughtError } from '../frame/errors/uncaughtErrors.tsx';
import { Boundary } from '../frame/errors/Boundary.tsx';
import { reportError } from '../frame/errors/reportError.ts';
import { registerScreens } from '../frame/registerScreens.tsx';
import { answerProxyLogins } from '../proxyLogin/proxyLogin.ts';
import { connectPage } from '../host/pageHost.tsx';
import { loadPackages } from '../plugins/loadPackages.ts';
import { allScreens } from './allScreens.tsx';
import { App } from './App.tsx';
import { features } from './features.ts';
import { Starting } from './Starting.tsx';
import { startWindow } from './startWindow.ts';

/** The name of this script, which changes with any of the page's code. While that is being developed, it has none. */
const buildId = import.meta.env.DEV ? undefined : import.meta.url.split('/').at(-1);

/** Shows the window on the page. */
export const startPage = async (element: HTMLElement): Promise<void> => {
  const root = createRoot(element);
  // Stays in sight during the waiting below, until the second `render` on the same root replaces
  // it.
  root.render(<Starting />);
  allScreens.forEach(registerScreens);
  const host = await connectPage();
  const store = startWindow(host, { isChecked: import.meta.env.DEV });
  // From here on errors go through the store, so this needs `startWindow` first.
  const report = (error: unknown) => void store.dispatch(reportError(error));
  host.main.listen('window:failed', report);
  onUncaughtError(report);
  store.dispatch(answerProxyLogins);
  // Awaited so that features start with the packages loaded. Without a build id the property is
  // left out altogether.
  await store.dispatch(loadPackages({ ...(buildId && { buildId }) }));
  for (const { start } of features) start?.({ host, store });
  if (import.meta.env.MODE === 'measuring') (await import('./measuring.tsx')).offerForMeasuring({ host, store });
  root.render(
    <Provider store={store as never}>
      <Boundary onError={report}>
        <App />
      </Boundary>
    </Provider>,
  );
};
