import '@fontsource-variable/ibm-plex-sans';
import '@fontsource/ibm-plex-mono';
import { createRoot } from 'react-dom/client';
import { Provider } from 'react-redux';
import { Boundary } from '../frame/errors/Boundary.tsx';
import { reportError } from '../frame/errors/reportError.ts';
import { registerScreens } from '../frame/registerScreens.tsx';
import { answerProxyLogins } from '../proxyLogin/proxyLogin.ts';
import { connectPage } from '../host/pageHost.tsx';
import { loadPackages } from '../plugins/loadPackages.ts';
import { allScreens } from './allScreens.tsx';
import { App } from './App.tsx';
import { features } from './features.ts';
import { startWindow } from './startWindow.ts';

const root = createRoot(document.getElementById('root') as HTMLElement);

try {
  allScreens.forEach(registerScreens);
  const host = await connectPage();
  const store = startWindow(host, { isChecked: import.meta.env.DEV });
  store.dispatch(answerProxyLogins);
  await store.dispatch(loadPackages());
  // The others draw what the main window asks for, and have no model of their own to look after.
  if (location.pathname === '/main') {
    for (const { start } of features) start?.({ host, store });
  }
  if (import.meta.env.MODE === 'measuring') (await import('./measuring.tsx')).offerForMeasuring({ host, store });
  if (location.pathname === '/main') {
    root.render(
      <Provider store={store as never}>
        <Boundary onError={(error) => void store.dispatch(reportError(error))}>
          <App />
        </Boundary>
      </Provider>,
    );
  } else {
    document.body.style.background = 'none';
  }
  host.main.push('window:ready');
} catch (error) {
  root.render(<p className="start-failure">{error instanceof Error ? error.message : String(error)}</p>);
}
