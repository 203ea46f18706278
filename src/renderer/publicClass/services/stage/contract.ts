import type { ConnectMode } from '@common/live-messages';
import type { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { OnlineUser } from '../../records';

/** Somebody whom an order is about. */
export interface Person {
  id: string;
  name: string;
  avatar?: string;
}

export type Device = 'camera' | 'microphone';

/** Invitations, applications, connections and devices of those on stage. */
export interface StageEvents {
  /** A step of another member. */
  step: [
    step:
      | 'entered'
      | 'left'
      | 'linked'
      | 'linkEnded'
      | 'guestQuit'
      | 'noAnswer'
      | 'inviteCancelled'
      | 'invitationDeclined'
      | 'applicantRefused'
      | 'notConnected'
      | 'invitedByVideo'
      | 'invitedByVoice'
      | 'studentAccepted'
      | 'inviteWithdrawn',
    name: string,
  ];
  /** Of this teacher, as a guest. */
  ownStep: [
    step:
      | 'applied'
      | 'noAnswer'
      | 'applicationRefused'
      | 'invitationDeclined'
      | 'invitationExpired'
      | 'linked'
      | 'linkEnded'
      | 'endedByHost'
      | 'hostLeft'
      | 'endedWithHost',
  ];
  /** A device of this teacher. */
  switched: [device: Device, isOn: boolean, by: 'self' | 'host'];
  /** A member was asked to switch his device, or had it switched off. */
  ordered: [device: Device, isOn: boolean, user: OnlineUser];
  /** Nothing was done, by a rule or for want of something. */
  refused: [
    reason:
      | 'badNetwork'
      | 'fullStage'
      | 'placesTaken'
      | 'notOnStage'
      | 'notSent'
      | 'noCamera'
      | 'devicesNotTold'
      | 'microphoneNotSwitched'
      | 'oldClientOn'
      | 'oldClientOff',
  ];
  /** The server has refused it, or gave no answer. */
  failed: [order: 'join' | 'endLink' | 'sort' | 'student', error: unknown];
}

/** Through it the parts of the stage report. */
export type StageReports = Pick<TinyEventEmitter<StageEvents>, 'emit'>;

/** Cameras and microphones. The events of the stage tell what goes wrong: nothing of this rejects. */
export interface StageDevices {
  switchCamera(isOn: boolean): Promise<void>;
  /** The picture goes with the last camera, and comes back with the next one. */
  followCamera(isThere: boolean): Promise<void>;
  switchMicrophone(isOn: boolean): Promise<void>;
  /** Whether this teacher may switch the devices of that member. */
  mayOperate(user: OnlineUser): boolean;
  switchOthersCamera(user: OnlineUser): Promise<void>;
  switchOthersMicrophone(user: OnlineUser): Promise<void>;
}

/** Host of a round table. Nothing of this rejects either. */
export interface StageHost {
  invite(guest: Person): Promise<void>;
  cancelInvite(guest: Person): Promise<void>;
  /** Asks the teacher first. */
  endLink(guest: Person): Promise<void>;
  agree(applicant: Person): Promise<void>;
  refuse(applicant: Person): Promise<void>;
}

/** Guest of a round table, about himself. Nothing of this rejects either. */
export interface StageGuest {
  apply(): Promise<void>;
  cancelApplication(): Promise<void>;
  accept(): Promise<void>;
  decline(): Promise<void>;
  /** Asks the teacher first. */
  leave(): Promise<void>;
}

/** Students on their way; their lists stand in the store and follow the server. */
export interface StageStudents {
  refresh(): Promise<void>;
  /** Rejects when the student is not linked, after an event that says why. */
  agree(applicant: Person): Promise<void>;
  refuse(applicant: Person): Promise<void>;
  cancelInvite(student: Person): Promise<void>;
  /** Asks first. False: he stays linked. */
  end(student: Person): Promise<boolean>;
}

/** Teachers and students who come onto the stage and leave it; the one place that knows who may. */
export interface StageService extends TinyEventEmitter<StageEvents> {
  readonly devices: StageDevices;
  readonly host: StageHost;
  readonly guest: StageGuest;
  readonly students: StageStudents;
  /** The own camera: the latest `view` shows it, until the returned function is called. */
  readonly ownPicture: { show(view: HTMLElement): () => void; startAgain(): void };
  /** Loads who is in the room; several calls at once make one request. */
  refresh(): Promise<void>;
  /** The own camera and microphone join the live, or leave it. */
  join(): Promise<void>;
  quit(): Promise<void>;
  /** Leaves the stage for good; what this teacher shows waits for his return. */
  stepOff(): Promise<void>;
  /** After a long break: the server may have taken this teacher off the stage. */
  comeBack(): Promise<void>;
  /** Answers him instead if he has applied, and asks whether to end it if he is linked. */
  inviteStudent(student: Person, mode: ConnectMode, source: 1 | '2'): Promise<void>;
  /** The places of those on stage, for everybody. */
  order(userIds: string[]): Promise<void>;
}
