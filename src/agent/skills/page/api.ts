declare module '../../workbench/page/api' {
  interface AgentScope {
    toggleSkillsSidebar(): void; // the skill library; brings its script
  }
}

export {};
