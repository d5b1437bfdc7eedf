import '@fontsource-variable/ibm-plex-sans';
import '@fontsource/ibm-plex-mono';
import { createRoot } from 'react-dom/client';
import { Provider } from 'react-redux';
import { toPlainError } from '../../common/messages/plainError.ts';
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

const root = createRoot(document.getElementById('root') as HTMLElement);

// The others draw what the main window asks for, and have no model of their own to look after.
const isMainWindow = location.pathname === '/main';

try {
  if (isMainWindow) root.render(<Starting />);
  allScreens.forEach(registerScreens);
  const host = await connectPage();
  const store = startWindow(host, { isChecked: import.meta.env.DEV });
  const report = (error: unknown) => void store.dispatch(reportError(error));
  host.main.listen('window:failed', report);
  onUncaughtError((error) => {
    if (isMainWindow) return report(error);
    host.main.push('log:write', { kind: 'error', title: 'Hidden window', data: toPlainError(error) });
    host.main.push('window:failed', toPlainError(error));
  });
  store.dispatch(answerProxyLogins);
  await store.dispatch(loadPackages());
  if (isMainWindow) {
    for (const { start } of features) start?.({ host, store });
  }
  if (import.meta.env.MODE === 'measuring') (await import('./measuring.tsx')).offerForMeasuring({ host, store });
  if (isMainWindow) {
    root.render(
      <Provider store={store as never}>
        <Boundary onError={report}>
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
