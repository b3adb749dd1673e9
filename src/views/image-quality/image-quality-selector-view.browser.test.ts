import { beforeEach, expect, test, vi } from 'vitest';
import type { ImageToResize } from '../../app/utils/resize-image';
import { app } from '../../framework/app';
import { enterArea } from '../../ui/areas/area-loader';
import { registerTemplates } from '../../ui/template-inventory';
import { setUpApp } from '../../ui/test-app';
import imageQuality from '.';
import { ImageQualitySelectorView } from './image-quality-selector-view';

const binary = new ArrayBuffer(50);
const resizeImage = vi.fn<(image: ImageToResize) => void>();

beforeEach(() => {
  vi.clearAllMocks();
  setUpApp();
  registerTemplates(app.template);
  enterArea(imageQuality);
  app.lang.getAppString = () => 'bytes';
  app.cache.set('image:compession:quality', '1');
  app.tarvo.utils.fileUtils.resizeImage = resizeImage;
  app.controller.goBack = vi.fn();
});

function open(type: string): ImageQualitySelectorView {
  const view = app.view.createView({
    name: ImageQualitySelectorView,
    initOptions: { fileData: { type, binary } },
  });
  view.render();
  return view;
}

test('at the best quality, only a picture that the browser can show stays unchanged', () => {
  expect(open('image/jpeg').size).toMatch(/^50.*bytes/);
  expect(resizeImage).not.toHaveBeenCalled();
  expect(open('image/heic').size).toBeUndefined();
  expect(resizeImage).toHaveBeenCalledTimes(1);
});

test('shows the size for the selected quality, not for an earlier choice', () => {
  const view = open('image/jpeg');
  view.model?.set('scaleFactor', '0.5');
  view.model?.set('scaleFactor', '0.7');
  const [small, good] = resizeImage.mock.calls.map(([image]) => image);
  good?.callback({ binary: new ArrayBuffer(30) });
  small?.callback({ binary: new ArrayBuffer(10) });
  expect(view.$('.image-quality__size').text()).toMatch(/^30.*bytes/);
});

test('saving remembers the choice and returns it with the picture', () => {
  const view = open('image/jpeg');
  const onChange = vi.fn();
  view.on('image:quality:change', onChange);
  view.onHeaderSaveClick();
  expect(onChange.mock.calls).toEqual([[expect.objectContaining({ scaleFactor: 1, binary })]]);
  expect(app.cache.get('image:compession:quality')).toBe('1');
  expect(app.controller.goBack).toHaveBeenCalled();
});
