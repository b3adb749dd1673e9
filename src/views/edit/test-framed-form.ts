import { app } from '../../framework/app';
import { ContainerView } from '../../ui/container/container-view';
import type { ContainerViewOptions, ViewDefinition } from '../../ui/container/view-definition';
import { EditView, type EditViewOptions } from './edit-view';

type FormOptions = ContainerViewOptions & Pick<EditViewOptions, 'serverSync' | 'getDisplayFields'>;

class Frame extends ContainerView {
  override getViewDefs({ serverSync, getDisplayFields }: FormOptions): ViewDefinition[] {
    return [{ viewId: 'form', view: EditView, serverSync, getDisplayFields } as ViewDefinition];
  }
}

class FramedForm extends ContainerView {
  override getViewDefs({ serverSync, getDisplayFields }: FormOptions): ViewDefinition[] {
    return [{ viewId: 'frame', view: Frame, serverSync, getDisplayFields } as ViewDefinition];
  }
}

/** Registers an extension's edit screen, which has the form of the record two levels deep. */
export function frameForms(module: string): void {
  app.customizationApi.register(FramedForm, { baseType: 'edit', module });
}
