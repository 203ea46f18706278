/** The kit's parts for pages; a page loads only the parts that it names. */

export { SvgIcon } from '../icons';
export { uiText } from './texts';
export { zIndexOf } from './layers';
export { useFileDrop } from './use-file-drop';
export { useWindowEvent } from './window-event';
export * from './directives';

export { default as UiButton } from './controls/UiButton.vue';
export { default as ChoiceButton } from './controls/ChoiceButton.vue';
export { default as UiIconButton } from './controls/UiIconButton.vue';
export { default as UiInput } from './controls/UiInput.vue';
export { default as UiTextarea } from './controls/UiTextarea.vue';
export { default as UiCheckbox } from './controls/UiCheckbox.vue';
export { default as UiRadioGroup } from './controls/UiRadioGroup.vue';
export { default as ValueButtons } from './controls/ValueButtons.vue';
export { default as FileChooser } from './controls/FileChooser.vue';
export { default as UiSelect } from './controls/UiSelect.vue';
export { default as UiSlider } from './controls/UiSlider.vue';
export { default as SwitchBtn } from './controls/SwitchBtn.vue';
export { default as UiField } from './controls/UiField.vue';
export { lengthBetween, matches, required, useForm } from './controls/form';
export { useSubmit } from './loading/use-submit';

export { default as UiTabs } from './display/UiTabs.vue';
export { default as UiBadge } from './display/UiBadge.vue';
export { default as UiProgress } from './display/UiProgress.vue';
export { default as ProgressRing } from './display/ProgressRing.vue';
export { default as NetworkSignal } from './display/NetworkSignal.vue';
export { default as MicrophoneSign } from './display/MicrophoneSign.vue';
export { default as UiSpinner } from './display/UiSpinner.vue';
export { default as UiPagination } from './display/UiPagination.vue';
export { default as LoadedPicture } from './display/LoadedPicture.vue';
export { default as TileRow } from './display/TileRow.vue';
export { default as UserAvatar } from './display/UserAvatar.vue';
export { default as UiEmpty } from './display/UiEmpty.vue';
export { default as SourceTile } from './display/SourceTile.vue';
export { default as UiFailure } from './loading/UiFailure.vue';
export { useLoad } from './loading/use-load';
export { useEndlessPages } from './loading/use-endless-pages';
export { useRecovery } from './loading/use-recovery';
export { default as UiVirtualList } from './virtual-list/UiVirtualList.vue';

export { toast, setToastRelay } from './toast/toast';
export type { Toast, ToastOptions } from './toast/notice';
export { default as ToastPlace } from './toast/ToastPlace.vue';
export { answerOf } from './overlays/answer-of';
export { confirm, dismissConfirm, isConfirmed } from './overlays/confirm';
export { default as CustomDialog } from './overlays/CustomDialog.vue';
export { default as DialogFrame } from './overlays/DialogFrame.vue';
export { freePart, isCovered, isRoomWanted, windowsAbove } from './overlays/windows-above';
export { default as UiPopover } from './overlays/UiPopover.vue';
export { openMenu } from './overlays/menu';
export type { MenuItem } from './overlays/UiMenu.vue';
export { default as UiMenuEntry } from './overlays/UiMenuEntry.vue';
export { default as SettingsPopover } from './overlays/SettingsPopover.vue';
export { useModalFocus } from './overlays/modal-focus';

export { default as GuideTour } from './guide/GuideTour.vue';
export type { GuideStep } from './guide/guide-step';
export { default as WindowButtons } from './window-controls/WindowButtons.vue';
export { useWindowPin } from './window-controls/use-window-pin';

export { CountdownStatus, createCountdown } from './countdown';

export { default as MediaTimeline } from './media/MediaTimeline.vue';
export { default as ProgressSlider } from './media/ProgressSlider.vue';
export { default as PlayButton } from './media/PlayButton.vue';
export { default as VideoPlayer } from './media/VideoPlayer.vue';
export { default as VolumeControl } from './media/VolumeControl.vue';
export { useMedia } from './media/use-media';
