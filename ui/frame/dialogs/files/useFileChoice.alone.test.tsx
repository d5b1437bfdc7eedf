// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { Provider } from 'react-redux';
import { expect, test, vi } from 'vitest';
import type { WindowServices } from '../../../store/services.ts';
import { createWindowStore } from '../../../store/store.ts';
import { useFileChoice } from './useFileChoice.tsx';

test('Enter opens what is typed, also when the folder was still being read then', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  // The listing is held back until the test calls list, which lets it type while showFolder is
  // still waiting.
  const { promise: listed, resolve: list } = Promise.withResolvers<readonly object[]>();
  const services = { host: { main: { request: () => listed } } } as unknown as WindowServices;
  const onAnswer = vi.fn();
  // Each render stores the hook's latest result here, so later calls use closures over the current
  // state and not those of the first render.
  let choice!: ReturnType<typeof useFileChoice>;
  const Dialog = () => {
    choice = useFileChoice({ request: { mode: 'file', startFolder: '/models' }, onAnswer });
    return null;
  };
  const root = createRoot(document.createElement('div'));
  act(() =>
    root.render(
      <Provider store={createWindowStore({ services }) as never}>
        <Dialog />
      </Provider>,
    ),
  );

  act(() => choice.line.type({ value: 'sto', selectionStart: 3 } as HTMLInputElement));
  const files = ['shop', 'stock'].map((name) => ({ path: `/models/${name}.json`, name: `${name}.json` }));
  // Awaiting the act lets showFolder continue after its request. It finds "sto" where the line was
  // empty when it began, so it keeps the text.
  await act(async () => list(files));
  // "sto" fits stock.json but not shop.json, which makes stock.json the active entry.
  act(() => choice.submit());
  expect(onAnswer).toHaveBeenCalledWith(['/models/stock.json']);
  act(() => root.unmount());
});
