import '../src/styles/fonts.css';
import '../src/styles/tokens.css';
import './gallery.css';
import type { Direction } from '../src/charts/base/chart-data.ts';
import { loadCharts } from '../src/charts/load-charts.ts';
import { exhibits } from './exhibits.ts';
import { DATA_KINDS, type DataKind } from './sample-data.ts';

/*
 * The page `/gallery`: every chart with normal and with unusual data, for developers who work on charts. The charts
 * aren't awaited at the top level, because the build would then split the whole app into many small files.
 */
const loading = loadCharts();
const form = document.querySelector('form');
const main = document.querySelector('main');
const dataSwitch = document.querySelector<HTMLSelectElement>('[name=data]');

async function showExhibits(): Promise<void> {
  const charts = await loading;
  const { data, size, theme, direction } = readSwitches();
  const { documentElement: root } = document;
  root.classList.toggle('theme-dark', theme === 'dark');
  root.dir = direction;
  root.dataset.size = size;
  main?.replaceChildren();
  for (const { name, draw } of exhibits) {
    const section = document.createElement('section');
    const heading = document.createElement('h2');
    heading.textContent = name;
    const place = document.createElement('div');
    place.className = 'fv-chart';
    const element = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
    element.classList.add('fravel');
    place.append(element);
    section.append(heading, place);
    main?.append(section);
    const chart = draw(element, { charts, data, direction });
    new ResizeObserver(() => chart.render()).observe(place);
  }
}

function readSwitches() {
  const values = new FormData(form ?? undefined);
  const direction: Direction = values.get('direction') === 'rtl' ? 'rtl' : 'ltr';
  const chosen = values.get('data');
  const data: DataKind = DATA_KINDS.find((kind) => kind === chosen) ?? 'usual';
  return { data, direction, size: String(values.get('size')), theme: values.get('theme') };
}

for (const kind of DATA_KINDS) dataSwitch?.append(new Option(kind));
// The address can set the switches: /gallery?data=huge&theme=dark
for (const [name, value] of new URLSearchParams(location.search)) {
  const choice = form?.elements.namedItem(name);
  if (choice instanceof HTMLSelectElement) choice.value = value;
}
form?.addEventListener('change', showExhibits);
showExhibits();
