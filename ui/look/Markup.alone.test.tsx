// @vitest-environment jsdom
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { Markup } from './Markup.tsx';

test.each([
  ['<a href="docs/orders.md">see</a>', '<a>see</a>'],
  ['<a href="#open-questions" target="_top">see</a>', '<a href="#open-questions">see</a>'],
  ['<a href="https://shop.example/" target="_top">see</a>', '<a href="https://shop.example/" target="_blank">see</a>'],
  ['<a href="file:///plans/a.pdf">see</a>', '<a href="file:///plans/a.pdf" target="_blank">see</a>'],
  ['<a href="file://other/a.pdf">see</a>', '<a>see</a>'],
  ['<div style="position:fixed;inset:0" class="modal" popover>all</div>', '<div>all</div>'],
  ['<img src="http://127.0.0.1:81/a.png" alt="plan">', '<a href="http://127.0.0.1:81/a.png" target="_blank">plan</a>'],
  ['<img src="data:image/png;base64,AA==" srcset="http://a.example/">', '<img src="data:image/png;base64,AA==">'],
  [
    '<video poster="http://a.example/"></video><svg><image href="http://a.example/"/></svg><b onclick="x()">b</b>',
    '<b>b</b>',
  ],
])('%s is made harmless', (html, shown) => {
  // Without a className the span has no attributes, and static rendering leaves out its click
  // handlers, so the whole string can be compared.
  expect(renderToStaticMarkup(<Markup html={html} />)).toBe(`<span>${shown}</span>`);
});
