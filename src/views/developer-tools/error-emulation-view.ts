/*
 * Shows which failures the app's error emulator is to produce and passes each change on to it. The
 * view keeps no choice itself: the getters read the emulator at each rendering, and a change
 * writes to it and renders again. The name of a control tells what it changes, as a kind that may
 * be followed by a colon and a name.
 */
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { canChoose, HTTP_ERRORS, METHODS, OPERATIONS } from '../../offline/dev/emulated-errors';
import { STORAGE_OPERATIONS } from '../../offline/dev/failing-storage';
import { StaticView } from '../../ui/static-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    errorEmulation: typeof ErrorEmulationView;
  }
}

interface Option {
  name: string;
  isOn: boolean;
}

/**
 * Without `chosen`, no option is on.
 */
const toOptions = (names: readonly string[], chosen?: string): Option[] =>
  names.map((name) => ({ name, isOn: name === chosen }));

/** Lets testers choose which requests and device operations fail. */
export class ErrorEmulationView extends StaticView {
  override _stringType = 'error-emulation';
  override template = 'error-emulation';
  override className = 'offline-screen scroll';

  override events(own?: DomEvents): DomEvents {
    // `own` comes last, so a `change` handler passed in replaces this one.
    return super.events({ change: ({ target }) => this.#choose(target), ...own });
  }

  // For the template. Without the emulator, there is nothing to choose.

  get storageOperations(): Option[] {
    const { errorEmulator: emulator } = app;
    if (!emulator || !app.offlineEnabled) return [];
    return STORAGE_OPERATIONS.map((name) => ({ name, isOn: emulator.storageErrors.has(name) }));
  }

  get errors(): Option[] {
    return app.errorEmulator ? toOptions(HTTP_ERRORS, app.errorEmulator.choice.error) : [];
  }

  /**
   * `canChoose` is asked twice: with a name for the method's own switch, without one for the
   * choice of operations. `operations` is false for a method whose choice has no `operation`.
   */
  get methods() {
    const choice = app.errorEmulator?.choice;
    if (!choice) return [];
    return METHODS.map((name) => ({
      name,
      isOn: choice.methods[name].isOn,
      isDisabled: !canChoose(choice, name),
      hasFixedOperation: !canChoose(choice),
      operations:
        'operation' in choice.methods[name] && toOptions(OPERATIONS, choice.methods[name].operation),
    }));
  }

  /**
   * Names and values are looked up in the known lists, so an unknown one becomes undefined. An
   * unknown error or operation is still passed on as undefined, while an unknown method or storage
   * operation changes nothing. The last branch takes a method's name with a kind other than those
   * above it, which is the choice of its operation.
   */
  #choose({ name: control, value }: HTMLInputElement | HTMLSelectElement): void {
    const { errorEmulator: emulator } = app;
    const [kind, name] = control.split(':');
    const method = METHODS.find((each) => each === name);
    const operation = STORAGE_OPERATIONS.find((each) => each === name);
    if (kind === 'error') emulator?.chooseError(HTTP_ERRORS.find((each) => each === value));
    else if (kind === 'storage' && operation) emulator?.toggleStorageOperation(operation);
    else if (kind === 'method' && method) emulator?.toggleMethod(method);
    else if (method)
      emulator?.chooseOperation(
        method,
        OPERATIONS.find((each) => each === value),
      );
    // The choice of an error can determine what fails.
    this.render();
  }
}
