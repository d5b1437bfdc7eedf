// @vitest-environment jsdom
import { expect, test } from 'vitest';
import ace from 'ace-builds';
import { readTypedTexts, watchTyping } from './typedTexts.tsx';

// The change listener hangs on the editor when the focus arrives, so focusing must come before
// inserting.
test('what is typed or pasted into an editor for code is kept as a whole', () => {
  watchTyping();
  document.body.innerHTML = '<dialog open><h2>Edit as select</h2><div></div></dialog>';
  // The cursor stands at the start of this value, which is why the inserted words end up in front
  // of it: "from orders" + "select id ".
  const editor = ace.edit(document.querySelector('div')!, { value: 'select id ' });
  editor.focus();
  expect(readTypedTexts()).toEqual([]);
  editor.insert('from orders', true);
  expect(readTypedTexts()).toEqual([{ place: 'Edit as select', text: 'from ordersselect id ' }]);
  // The set of typed inputs belongs to the module and outlasts this test. An input outside the
  // document is dropped at the next reading, so the next test starts with none.
  document.body.innerHTML = '';
});

test('what is typed is kept until it is applied, with the name of its place; secrets never are', () => {
  watchTyping();
  document.body.innerHTML = `
    <aside class="pane"><h2>orders</h2><label>Technical name<input id="code"></label></aside>
    <dialog open><h2>Login</h2>
      <label>Host<input id="host"></label>
      <label>Password<input id="hidden" type="password"></label>
      <label>Password<input id="shown" autocomplete="new-password"></label>
      <label>Connection string<input id="address" autocomplete="off"></label>
      <label>Repository<input id="login"></label>
      <label>Link<input id="signature"></label>
    </dialog>`;
  const find = (id: string) => document.getElementById(id) as HTMLInputElement;
  const addresses: Readonly<Record<string, string>> = {
    login: 'https://token@host.example/shop.git',
    signature: 'https://host.example/shop.json?sig=abc',
  };
  // Focusing the next input blurs the one before. That forgets "code", which is in no dialog,
  // while "host" stays until its dialog goes.
  for (const id of ['code', 'host', 'hidden', 'shown', 'address', 'login', 'signature']) {
    find(id).focus();
    find(id).value = addresses[id] ?? `typed into ${id}`;
    find(id).dispatchEvent(new Event('input', { bubbles: true }));
    if (id === 'code') {
      expect(readTypedTexts()).toEqual([{ place: 'orders, Technical name', text: 'typed into code' }]);
    }
  }
  // Two of the inputs are never remembered because of their autocomplete, one because of its type,
  // and the last two are held back for what their texts contain.
  expect(readTypedTexts()).toEqual([{ place: 'Login, Host', text: 'typed into host' }]);
  document.querySelector('dialog')?.remove();
  expect(readTypedTexts()).toEqual([]);
});
