let isOn = false;

/** Life design has the chat's messages and its box. */
export const designMode = {
  get isOn(): boolean {
    return isOn;
  },
  set isOn(on) {
    isOn = on;
    document.body.classList.toggle('life-design-active', on);
  },
};
