// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { Provider } from 'react-redux';
import { expect, test, vi } from 'vitest';
import type { Host } from '../host/host.ts';
import { optionsChanged } from '../store/options.ts';
import { createWindowStore } from '../store/store.ts';
import HealthPage from './HealthPage.tsx';

test('the page checks the folders as it opens, and again when they are others', async () => {
  // React expects this flag where `act` is used, and logs warnings without it.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  // Answers with the very folder it was asked about, so the path on the page tells which request
  // it came from.
  const request = async (_channel: string, { models }: { readonly models: string }) => {
    const folder = { path: models, isWritable: true };
    return { models: folder, settings: folder, customProperties: folder, usedPercentage: 10 };
  };
  const store = createWindowStore({ services: { host: { main: { request } } as unknown as Host } });
  // Makes a new `paths` object, which is what the effect of the page depends on.
  const useFolder = (models: string) => {
    const { options } = store.getState();
    store.dispatch(optionsChanged({ ...options, paths: { ...options.paths, models } }));
  };
  useFolder('/first');
  const root = createRoot(document.body);
  // The async form of `act` also lets the effect and its answered request finish, so the blocks
  // are there when the text is read.
  await act(async () =>
    root.render(
      <Provider store={store as never}>
        <HealthPage />
      </Provider>,
    ),
  );
  expect(document.body.textContent).toContain('/first');

  await act(async () => useFolder('/second'));
  expect(document.body.textContent).toContain('/second');
  act(() => root.unmount());
});
