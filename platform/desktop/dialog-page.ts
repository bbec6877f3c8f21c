/**
 * Draws Orvane's own dialogs, for desktops that have no dialog program. It runs as the bridge script of an empty page,
 * asks main for the question, and hands back the answer.
 */
import type { DialogQuestion, FolderListing } from './own-dialogs';

declare const wire: { call(channel: string, payload?: unknown): Promise<unknown> };

const STYLE = `
  :root { color-scheme: light dark; font: 15px/1.4 "Source Sans 3", system-ui, sans-serif; }
  * { box-sizing: border-box; }
  body { margin: 0; height: 100vh; display: flex; flex-direction: column; gap: 10px; padding: 16px; background: Canvas; color: CanvasText; }
  h1 { margin: 0; font-size: 18px; }
  p { margin: 0; white-space: pre-wrap; overflow: auto; }
  input, select, button { font: inherit; min-height: 32px; padding: 0 10px; border: 1px solid GrayText; border-radius: 6px; background: Field; color: FieldText; }
  button { background: ButtonFace; color: ButtonText; }
  button.main { background: light-dark(#0f5a68, #1f7b89); color: white; font-weight: 600; }
  :focus-visible { outline: 2px solid light-dark(#12808f, #8fd0d6); outline-offset: 1px; }
  .places, .end { display: flex; flex-wrap: wrap; gap: 8px; align-items: center; }
  .end { justify-content: flex-end; }
  ul { flex: 1; overflow: auto; margin: 0; padding: 4px; list-style: none; border: 1px solid GrayText; border-radius: 6px; }
  li button { display: block; width: 100%; min-height: 28px; border: 0; background: none; text-align: left; }
  li button[aria-pressed=true] { background: light-dark(#d9ecee, #1d4046); color: CanvasText; }
  label { display: grid; gap: 4px; }
  .wrong { color: light-dark(#a52a1e, #f3a99c); min-height: 21px; }
`;

function make<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  properties: Partial<HTMLElementTagNameMap[K]> = {},
  ...children: (Node | string)[]
): HTMLElementTagNameMap[K] {
  const element = Object.assign(document.createElement(tag), properties);
  element.append(...children);
  return element;
}

const answer = (value?: unknown) => void wire.call('answer', value);
const button = (label: string, onclick: () => void, className = '') =>
  make('button', { type: 'button', textContent: label, onclick, className });

function drawError(message: string) {
  const close = button('Close', () => answer(), 'main');
  document.body.append(make('p', { textContent: message }), make('div', { className: 'end' }, close));
  close.focus();
}

function drawPrinters(question: Extract<DialogQuestion, { kind: 'print' }>) {
  const cancel = button('Cancel', () => answer());
  if (question.printers.length === 0) {
    document.body.append(
      make('p', {
        textContent:
          'No printer is set up on this computer. Close this window and save the document as a PDF.',
      }),
      make('div', { className: 'end' }, cancel),
    );
    cancel.focus();
    return;
  }
  const options = question.printers.map(({ name, displayName }) => new Option(displayName || name, name));
  const printer = make('select', {}, ...options);
  const copies = make('input', { type: 'number', min: '1', max: '99', value: '1' });
  const print = () => {
    if (copies.reportValidity()) answer({ printer: printer.value, copies: copies.valueAsNumber || 1 });
  };
  document.body.append(
    make('label', {}, 'Printer', printer),
    make('label', {}, 'Copies', copies),
    make('div', { className: 'end' }, cancel, button('Print', print, 'main')),
  );
  printer.focus();
}

async function drawFiles(question: Extract<DialogQuestion, { kind: 'files' }>) {
  const { purpose, several } = question;
  const places = make('nav', { className: 'places', ariaLabel: 'Places' });
  const path = make('input', { ariaLabel: 'Folder' });
  const list = make('ul');
  const name = make('input', { value: question.fileName ?? '' });
  const wrong = make('div', { className: 'wrong', role: 'alert' });
  const chosen = new Set<string>();
  let here = '';

  async function go(folder: string | undefined) {
    const listing = (await wire.call('list', folder)) as FolderListing;
    wrong.textContent = listing.problem ?? '';
    if (listing.problem) return;
    here = path.value = listing.folder;
    chosen.clear();
    const up = listing.parent;
    list.replaceChildren(
      ...(up ? [row('⬑ Up one folder', () => void go(up))] : []),
      ...listing.folders.map((folderName) => row(`📁 ${folderName}`, () => void go(join(folderName)))),
      ...(purpose === 'folder' ? [] : listing.files.map(fileRow)),
    );
    places.replaceChildren(...listing.places.map((place) => button(place.name, () => void go(place.folder))));
  }

  const join = (entry: string) => `${here.replace(/\/$/, '')}/${entry}`;
  const row = (label: string, onclick: () => void) => make('li', {}, button(label, onclick));

  function fileRow(fileName: string) {
    const item = button(fileName, () => {
      if (purpose === 'save') name.value = fileName;
      const wasChosen = chosen.has(fileName);
      if (!several) {
        chosen.clear();
        for (const other of list.querySelectorAll('[aria-pressed]'))
          other.setAttribute('aria-pressed', 'false');
      }
      if (wasChosen) chosen.delete(fileName);
      else chosen.add(fileName);
      item.setAttribute('aria-pressed', String(!wasChosen));
    });
    item.setAttribute('aria-pressed', 'false');
    item.ondblclick = () => {
      chosen.add(fileName);
      finish();
    };
    return make('li', {}, item);
  }

  let confirmed = '';
  async function finish() {
    if (purpose === 'folder') return answer([here]);
    if (purpose === 'open') {
      if (chosen.size > 0) return answer([...chosen].map(join));
      wrong.textContent = 'Choose a file first.';
      return;
    }
    const fileName = name.value.trim();
    if (!fileName || fileName.includes('/')) {
      wrong.textContent = 'Give the file a name without a slash.';
      name.focus();
      return;
    }
    const target = join(fileName);
    if (confirmed !== target && (await wire.call('exists', target))) {
      confirmed = target;
      wrong.textContent = `“${fileName}” is already there. Press Replace to write over it.`;
      done.textContent = 'Replace';
      return;
    }
    answer([target]);
  }
  name.oninput = () => {
    done.textContent = 'Save';
    wrong.textContent = '';
    confirmed = '';
  };

  async function makeFolder() {
    const wanted = newFolder.value.trim();
    if (!wanted) return newFolder.focus();
    wrong.textContent = String((await wire.call('make-folder', { folder: here, name: wanted })) ?? '');
    if (!wrong.textContent) await go(join(wanted));
    newFolder.value = '';
  }

  const done = button(
    { open: 'Open', save: 'Save', folder: 'Choose this folder' }[purpose],
    () => void finish(),
    'main',
  );
  const newFolder = make('input', { placeholder: 'New folder', ariaLabel: 'Name of a new folder' });
  path.onkeydown = (event) => {
    if (event.key === 'Enter') void go(path.value);
  };
  name.onkeydown = (event) => {
    if (event.key === 'Enter') void finish();
  };
  document.body.append(places, path, list);
  if (purpose === 'save') document.body.append(make('label', {}, 'File name', name));
  const start = purpose === 'open' ? [] : [newFolder, button('Create', () => void makeFolder())];
  document.body.append(
    wrong,
    make(
      'div',
      { className: 'end' },
      ...start,
      button('Cancel', () => answer()),
      done,
    ),
  );
  await go(question.folder);
  (purpose === 'save' ? name : done).focus();
}

addEventListener('DOMContentLoaded', async () => {
  const question = (await wire.call('question')) as DialogQuestion;
  document.title = question.title;
  document.head.append(make('style', { textContent: STYLE }));
  document.body.append(make('h1', { textContent: question.title }));
  addEventListener('keydown', (event) => {
    if (event.key === 'Escape') answer();
  });
  if (question.kind === 'error') drawError(question.message);
  else if (question.kind === 'print') drawPrinters(question);
  else await drawFiles(question);
});
